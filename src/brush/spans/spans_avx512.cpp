#include "brush/dabs/dab.h"
#include "brush/spans/span_set.h"
#include "picture/pixels/color_math.h"

#define SPAN_SET avx512_spans
#if CANVORA_WIDE_SPANS
#pragma GCC target("avx512f,avx512bw,avx512dq,avx512vl")
#define SPAN_LANES 16
#else
#define SPAN_LANES 1
#endif
#include "brush/spans/span_kernels.h"
