#include "script/recorder/played_places.h"

#include "foundation/basics/fixed_math.h"
#include "foundation/basics/scaling.h"
#include "picture/document/picture.h"
#include "script/recorder/playback.h"

namespace canvora {

FixedPoint played_place(const PlaybackState& playback, FixedPoint place)
{
    if (playback.maps_coordinates)
        map_fixed_point(playback.mapping, place);
    return place;
}

FixedPoint played_corner(const PlaybackState& playback, FixedPoint place)
{
    return playback.maps_coordinates ? scaled_corner(playback.mapping, place) : place;
}

FixedPoint played_way(const PlaybackState& playback, FixedPoint way)
{
    if (!playback.maps_coordinates)
        return way;
    return {mtb_fixed_mul(way.x, playback.mapping.scale_x), mtb_fixed_mul(way.y, playback.mapping.scale_y)};
}

Point played_point(const PlaybackState& playback, Point place)
{
    const FixedPoint played = played_place(playback, {place.h * fixed_one, place.v * fixed_one});
    return {to_coordinate(round_fixed(played.y)), to_coordinate(round_fixed(played.x))};
}

Rect played_rect(const PlaybackState& playback, const Rect& rect)
{
    const Point first = played_point(playback, {rect.top, rect.left}), last = played_point(playback, {rect.bottom, rect.right});
    return {first.v, first.h, last.v, last.h};
}

PlayedScale played_scale(const PlaybackState& playback)
{
    const FixedPoint scale = played_way(playback, {fixed_one, fixed_one});
    return {fixed_to_real(scale.x), fixed_to_real(scale.y)};
}

Fixed played_length(const PlaybackState& playback, Fixed length)
{
    return playback.maps_coordinates ? mtb_fixed_mul(length, playback.mapping.scale_x) : length;
}

FixedPoint played_place_in_object(const PlaybackState& playback, FixedPoint place)
{
    if (!current_picture->current_cruiser && !(playback.object_shift && playback.lacks_object))
        return played_place(playback, place);
    const FixedPoint scaled = played_way(playback, place), shift = playback.object_shift.value_or(FixedPoint());
    return {fixed_add(scaled.x, shift.x), fixed_add(scaled.y, shift.y)};
}

}  // namespace canvora
