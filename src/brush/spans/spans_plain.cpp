#include "brush/dabs/dab.h"
#include "brush/spans/span_set.h"
#include "picture/pixels/color_math.h"

#define SPAN_SET plain_spans
#define SPAN_LANES 1
#include "brush/spans/span_kernels.h"
