#include "script/recorder/played_places.h"

#include "foundation/basics/fixed_math.h"
#include "picture/document/picture.h"
#include "script/recorder/playback.h"

namespace canvora {

FixedPoint played_place(const PlaybackState& playback, FixedPoint place)
{
    if (playback.maps_coordinates)
        map_fixed_point(playback.mapping, place);
    return place;
}

FixedPoint played_way(const PlaybackState& playback, FixedPoint way)
{
    if (!playback.maps_coordinates)
        return way;
    return {mtb_fixed_mul(way.x, playback.mapping.scale_x), mtb_fixed_mul(way.y, playback.mapping.scale_y)};
}

Rect played_rect(const PlaybackState& playback, const Rect& rect)
{
    const FixedPoint top_left = played_place(playback, {rect.left * fixed_one, rect.top * fixed_one});
    const FixedPoint bottom_right = played_place(playback, {rect.right * fixed_one, rect.bottom * fixed_one});
    return make_rect(round_fixed(top_left.y), round_fixed(top_left.x), round_fixed(bottom_right.y), round_fixed(bottom_right.x));
}

Fixed played_length(const PlaybackState& playback, Fixed length)
{
    return playback.maps_coordinates ? mtb_fixed_mul(length, playback.mapping.scale_x) : length;
}

FixedPoint played_place_in_object(const PlaybackState& playback, FixedPoint place)
{
    if (!current_picture->current_cruiser && !playback.object_shift)
        return played_place(playback, place);
    const FixedPoint scaled = played_way(playback, place), shift = playback.object_shift.value_or(FixedPoint());
    return {fixed_add(scaled.x, shift.x), fixed_add(scaled.y, shift.y)};
}

}  // namespace canvora
