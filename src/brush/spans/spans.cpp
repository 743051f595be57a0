#include "brush/spans/spans.h"

#include "brush/spans/span_set.h"

namespace canvora {

static const SpanSet* best_spans()
{
#if CANVORA_WIDE_SPANS
    __builtin_cpu_init();
    if (__builtin_cpu_supports("avx512bw") && __builtin_cpu_supports("avx512dq") && __builtin_cpu_supports("avx512vl"))
        return &avx512_spans;
    if (__builtin_cpu_supports("avx2"))
        return &avx2_spans;
#endif
    return &plain_spans;
}

const SpanSet* span_set = best_spans();

#define SPAN(name) \
    void span_##name(const SpanRecord& span, const DabPaintParams& params) { span_set->name(span, params); }
SPAN(cover_flat)
SPAN(cover_soft)
SPAN(cover_grain_weighted)
SPAN(cover_soaked)
SPAN(cover_grainy)
SPAN(cover_threshold)
SPAN(cover_paper)
SPAN(cover_ramp_top)
SPAN(cover_ramp_grain)
SPAN(buildup_soft)
SPAN(buildup_soaked)
SPAN(buildup_grainy)
SPAN(buildup_threshold)
SPAN(buildup_steep)
SPAN(bleach)
SPAN(darken)
SPAN(clone_soft)
SPAN(clone_soaked)
SPAN(clone_flat)
SPAN(clone_grainy)
#undef SPAN

}  // namespace canvora
