#include "brush/dabs/dab.h"
#include "brush/spans/span_set.h"
#include "picture/pixels/color_math.h"

#define SPAN_SET avx2_spans
#if CANVORA_WIDE_SPANS
#pragma GCC target("avx2")
#define SPAN_LANES 8
#else
#define SPAN_LANES 1
#endif
#include "brush/spans/span_kernels.h"
