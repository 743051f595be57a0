#include "brush/dab.h"
#include "brush/span_set.h"
#include "picture/color_math.h"

#define SPAN_SET avx2_spans
#if CANVORA_WIDE_SPANS
#pragma GCC target("avx2")
#define SPAN_LANES 8
#else
#define SPAN_LANES 1
#endif
#include "brush/span_kernels.h"
