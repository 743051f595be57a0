#include "floaters/transforms/final_pixels.h"

#include "floaters/transforms/transformed_floater.h"
#include "picture/document/object_list.h"
#include "picture/document/picture.h"

#include <algorithm>

namespace canvora {

static std::vector<const Picture*> shown_finally;      // the floaters whose final pixels some record holds

FinalPixels::FinalPixels(const std::vector<Cruiser*>& objects, FinalRenderings* kept_or_null)
    : renderings(kept_or_null ? *kept_or_null : own)
{
    for (Cruiser* object : objects) {
        if (Picture* image = image_of(object))
            add(*image);
        if (Group* group = image_of(object) ? image_of(object) : group_of(object)) {
            for_each_cruiser_in(*group, [&](Cruiser& member) {
                if (Picture* image = image_of(&member))
                    add(*image);
            });
        }
    }
}

void FinalPixels::add(Picture& floater)
{
    if (!complete || (!has_pending_transform(floater) && !floater.look.show_mask) || std::ranges::count(shown_finally, &floater))
        return;
    Preview preview = {&floater, nullptr, floater.look};
    if (has_pending_transform(floater)) {
        const auto [rendering, is_new] = renderings.of.try_emplace({floater.identity.number, floater.look.floater_mask_inverted});
        if (is_new)
            rendering->second = new_committed_floater(floater);
        preview.rendering = rendering->second.get();
        complete = preview.rendering != nullptr;
        if (!complete)
            return;
        std::swap(floater.image, preview.rendering->image);
        floater.look.floater_mask_on = true;
    }
    floater.look.show_mask = false;
    previews.push_back(preview);
    shown_finally.push_back(&floater);
}

void FinalPixels::forget_others()
{
    std::erase_if(renderings.of, [&](const auto& kept) {
        return !std::ranges::count(previews, kept.second.get(), &Preview::rendering);
    });
}

FinalPixels::~FinalPixels()
{
    for (const Preview& preview : previews) {
        preview.floater->look = preview.look;
        if (preview.rendering)
            std::swap(preview.floater->image, preview.rendering->image);
        std::erase(shown_finally, preview.floater);
    }
}

}  // namespace canvora
