#pragma once

// The default of hooks, the function pointers through which a lower folder asks the features above it:
//
//     bool (*end_line)() = does_nothing;       // false if no straight line is being drawn
//
// Until a feature fills it in, the function returns false, 0 or an empty value.

namespace canvora {

struct DoesNothing {
    template <class Result, class... Parameters> using Function = Result (*)(Parameters...);

    template <class Result, class... Parameters> constexpr operator Function<Result, Parameters...>() const
    {
        return [](Parameters...) { return Result(); };
    }
};
inline constexpr DoesNothing does_nothing;

}  // namespace canvora
