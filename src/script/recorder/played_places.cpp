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

FixedPoint played_place_in_object(const PlaybackState& playback, FixedPoint place)
{
    if (!current_picture->current_cruiser && !playback.object_shift)
        return played_place(playback, place);
    const FixedPoint scaled = played_way(playback, place), shift = playback.object_shift.value_or(FixedPoint());
    return {fixed_add(scaled.x, shift.x), fixed_add(scaled.y, shift.y)};
}

}  // namespace canvora
