#include "app/start_up.h"

int main(int argc, char** argv) { return canvora::run_program({argv + 1, argv + argc}); }
