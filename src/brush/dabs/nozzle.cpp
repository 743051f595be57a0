/*
 * Works out the ranks of a nozzle for each dab from the sources that the brush names, using
 * evaluate_expression.
 */
#include "brush/dabs/nozzle.h"

#include "brush/dabs/dab.h"
#include "brush/dabs/expressions.h"

#include <algorithm>

namespace canvora {

Rect (*draw_nozzle_element)(Picture& target, FixedPoint point, const NozzleRanks& ranks, bool advance) = nullptr;

NozzleRanks nozzle_ranks_from(const NozzleRanks& values)
{
    NozzleRanks ranks;
    for (size_t i = 0; i < ranks.size(); ++i) {
        const bool sequence = current_brush.method.rank_expressions[i] == ExpressionSource::sequence;
        // A rank stays below 1.0: a full pressure of 0x10000 becomes 0xFFFF.
        ranks[i] = sequence ? next_in_sequence : std::min(values[i], fixed_one - 1);
    }
    return ranks;
}

std::optional<NozzleRanks> nozzle_ranks(const DabState& dab)
{
    const auto& sources = current_brush.method.rank_expressions;
    // The first dab has no direction yet, so a brush that needs one gets no ranks.
    if (dab.velocity == first_dab_velocity && std::ranges::count(sources, ExpressionSource::direction))
        return std::nullopt;
    NozzleRanks values;
    // A sequence source yields 1.0 here, which nozzle_ranks_from then replaces.
    std::ranges::transform(sources, values.begin(), [&](ExpressionSource source) {
        return evaluate_expression(source, ExpressionUse::full_turn, dab);
    });
    return nozzle_ranks_from(values);
}

}  // namespace canvora
