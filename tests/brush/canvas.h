/*
 * Builds by hand the global state that painting needs. The constructor readies densities, memory
 * budget, tile pool and stroke; then open makes a picture of repeatable noise the target, and
 * use_brush picks method and size. Rectangles that the stroke reports collect in painted. The
 * destructor clears the globals again, so that one test leaves nothing to the next.
 */
#pragma once
#include "brush/dabs/dab.h"
#include "brush/dabs/methods.h"
#include "brush/messages.h"
#include "brush/paper/paper.h"
#include "picture/compositing/sampling.h"
#include "picture/density_fixture.h"
#include "picture/document/object_list.h"
#include "picture/document/picture.h"
#include "picture/tiles/tile_ring.h"
#include "picture/undo/undo.h"
#include "platform/base/memory.h"

#include <cmath>
#include <gtest/gtest.h>
#include <random>

// A document to paint on, with a brush chosen by the test.
struct Canvas : testing::Test {
    using Pixels = std::vector<uint32_t>;

    Messages messages;
    // The fixed seed gives a test the same pixels at every run, so a failure can be repeated.
    std::mt19937 random{1};
    canvora::Owned<canvora::Picture> picture;
    // Static, so the callback set in the constructor reaches it without a capture. It outlives a
    // single test, which is why the constructor empties it.
    static inline std::vector<canvora::Rect> painted;

    static canvora::Fixed fixed(double value) { return canvora::Fixed(std::lround(value * canvora::fixed_one)); }
    static canvora::DabState dab_at(double x, double y, double pressure = 1)
    {
        return {.point = {.x = fixed(x), .y = fixed(y), .pressure = fixed(pressure)}};
    }

    Canvas()
    {
        EXPECT_TRUE(canvora::load_shipped_densities());
        // Room for 200 tiles and 500,000 bytes more, in place before the pool is made.
        canvora::memory_budget = {200 * canvora::tile_bytes + 500'000, 0};
        EXPECT_TRUE(canvora::init_tile_pool(false));
        painted.clear();
        canvora::stroke = {};
        canvora::stroke.painted = [](const canvora::Rect& rect, int) { painted.push_back(rect); };
    }
    ~Canvas() override
    {
        // The stroke and the global pointers let go of the picture before it is destroyed.
        canvora::stroke = {};
        canvora::current_picture = nullptr;
        canvora::clone_source_picture = nullptr;
        picture.reset();
        // Tiles still in the pool are taken out and disposed of until the count is 0.
        while (canvora::tiles_in_pool > 0)
            canvora::dispose_tile(*canvora::take_tile(false));
        canvora::memory_budget = {};
        canvora::current_brush = {};
        canvora::dab_set = {};
    }

    // Its pixels are random, top bytes too.
    void open(int height, int width)
    {
        // Height comes first here, unlike in new_document of the whole-program tests.
        picture = canvora::new_document_picture(height, width, {});
        canvora::current_picture = canvora::stroke.target = picture.get();
        Pixels row(size_t(width), 0);
        for (int y = 0; y < height; ++y) {
            for (uint32_t& pixel : row)
                pixel = uint32_t(random());
            canvora::write_tiled_row(picture->image, y, 0, row);
        }
        // Filling in the noise must not count as a change made by painting.
        picture->changed = false;
    }

    // As if everything had been selected when its top bytes were set.
    void limit_painting(canvora::MaskMode mode)
    {
        picture->selection = {};
        picture->selection.marquee_shown = true;
        picture->selection.mask_mode = mode;
        picture->selection.selection_bounds = whole_picture(*picture);
        canvora::set_brush_method_procs();          // as at the next point of a stroke
    }

    void use_brush(int method, double radius)
    {
        canvora::current_brush.method.method = int16_t(method);
        // With both ends equal the size has no range to vary in. The dab set is built from these
        // values, so they are set first.
        canvora::current_brush.dab.min_size = canvora::current_brush.dab.max_size = fixed(radius);
        EXPECT_TRUE(canvora::build_dab_set(canvora::current_brush.dab));
        canvora::set_brush_method_procs();
    }

    // Rows follow each other without gaps: pixel (x, y) is at y * width + x.
    Pixels pixels() const
    {
        Pixels all(size_t(picture->height) * picture->width);
        for (int y = 0; y < picture->height; ++y)
            canvora::read_tiled_row(picture->image, y, 0, {&all[size_t(y) * picture->width], size_t(picture->width)});
        return all;
    }
};
