#pragma once
#include "brush/spans/spans.h"

// The span functions exist once for each kind of processor: made of the same formulas in
// span_kernels.h, for 1, 8 or 16 pixels at once. Left to itself the compiler makes wide
// operations only of long runs, and most runs of a dab are shorter than two of its steps.

#if defined(__x86_64__) && defined(__GNUC__) && !defined(__clang__)
#define CANVORA_WIDE_SPANS 1
#else
#define CANVORA_WIDE_SPANS 0                    // all sets are the plain one
#endif

namespace canvora {

struct SpanSet {
    SpanFunction *cover_flat, *cover_soft, *cover_grain_weighted, *cover_soaked, *cover_grainy, *cover_threshold,
        *cover_paper, *cover_ramp_top, *cover_ramp_grain;
    SpanFunction *buildup_soft, *buildup_soaked, *buildup_grainy, *buildup_threshold, *buildup_steep;
    SpanFunction *bleach, *darken;
    SpanFunction *clone_soft, *clone_soaked, *clone_flat, *clone_grainy;
};
extern const SpanSet plain_spans, avx2_spans, avx512_spans;

extern const SpanSet* span_set;         // the best for this processor; tests try the others

}  // namespace canvora
