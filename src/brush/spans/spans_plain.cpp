#include "brush/dab.h"
#include "brush/span_set.h"
#include "picture/color_math.h"

#define SPAN_SET plain_spans
#define SPAN_LANES 1
#include "brush/span_kernels.h"
