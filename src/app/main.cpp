#include "app/start_up.h"

int main(int argc, char** argv) { return canvora::app_main({argv + 1, argv + argc}); }
