/*
 * Holds the byte layouts of preferences, palettes, document chunks and some resource records as
 * one table from type code to converter. A converter swaps the listed fields in place, and the
 * same code serves both directions. An offset must therefore be reached only once per pass, since
 * a second swap undoes the first. Bytes that no converter names stay as stored.
 */
#include "foundation/files/record_fields.h"

namespace canvora {

// An odd last byte stays as it is.
static void all_words(RecordFields& r) { word_run(r, 0, size_of(r)); }
static void all_longs(RecordFields& r) { long_run(r, 0, size_of(r)); }

static constexpr RecordLayout layouts[] = {
    // Preferences
    {type_code("PTRP"), [](RecordFields& r) { words(r, {2}); }},    // the rest is stored in memory order
    {type_code("NEWP"), [](RecordFields& r) {
        // The long at 18 isn't on a multiple of four, because the word at 16 comes before it.
        // Fields are packed, so their offsets can't be derived from alignment.
        longs(r, {0, 4, 12, 18});
        words(r, {8, 10, 16});
    }},
    {type_code("SHPF"), [](RecordFields& r) {
        longs(r, {0, 8, 12, 16, 20, 24, 28, 32, 36, 40, 44, 56});   // 4 stays as stored
        words(r, {48, 50, 52, 54});
    }},
    {type_code("NETP"), [](RecordFields& r) { words(r, {2}); }},

    // Palettes
    {type_code("PLOC"), all_words},
    {type_code("PLYT"), all_words},
    {type_code("K3IN"), [](RecordFields& r) {
        words(r, {0, 2, 4, 6, 8, 10});
        longs(r, {12, 16});
    }},
    {type_code("K5LB"), [](RecordFields& r) { longs(r, {0}); }},
    {type_code("K3BP"), [](RecordFields& r) {
        longs(r, {2, 6});
        words(r, {10, 12});
        // The deciding value is a single byte, so it reads the same before and after conversion.
        // The run's length reaches past the end on purpose: long_run cuts it to the data.
        if (get_field<uint8_t>(r.data, 0) == 0)
            long_run(r, 14, size_of(r));
    }},

    // Chunks of documents
    {type_code("WRAP"), all_words},
    {type_code("PCOL"), [](RecordFields& r) { longs(r, {0}); }},
    {type_code("FHUF"), all_words},
    {type_code("IPAR"), [](RecordFields& r) {
        longs(r, {0, 4, 20, 24});
        words(r, {12, 16, 18, 28, 30});
        // Eleven longs, at 296 to 336.
        long_run(r, 296, 44);                                       // 292 stays as stored
    }},
    {type_code("MASK"), [](RecordFields& r) {
        words(r, {2});
        longs(r, {4});
    }},
    {type_code("RULR"), [](RecordFields& r) {
        words(r, {2});
        longs(r, {4, 8});
    }},
    {type_code("GUID"), [](RecordFields& r) {
        // Each record has 10 bytes, with longs at the odd offsets 1 and 5. Bytes 0 and 9 are left
        // alone, and so is an incomplete record at the end.
        whole_entries(r, 0, 10, [](RecordFields& guide) { longs(guide, {1, 5}); });
    }},
    {type_code("ANNO"), [](RecordFields& r) {
        // Only the first four words of each 40 bytes are swapped.
        whole_entries(r, 0, 40, [](RecordFields& note) { word_run(note, 0, 8); });
    }},
    {type_code("PGFL"), [](RecordFields& r) {
        // The two longs enclose the rectangle: 34 to 37, then its sides at 38 to 45, then 46 to
        // 49.
        longs(r, {34, 46});
        rectangle(r, 38);
    }},

    // Resource files
    {type_code("nrct"), all_words},
    {type_code("SLDS"), [](RecordFields& r) { words(r, {0, 2}); }},
    {type_code("CPHR"), [](RecordFields& r) { longs(r, {0}); }},
    {type_code("ITEM"), all_longs},
    {type_code("BIWP"), [](RecordFields& r) { words(r, {0, 2, 4, 6, 8}); }},
    {type_code("ENCV"), [](RecordFields& r) {
        // The count must be had in memory order in both directions, which a plain swap followed by
        // a read would give only on the way in. A count larger than the data holds is harmless, as
        // each_entry stops at the end.
        const int16_t count = deciding_word(r, 0);
        words(r, {2});
        // Offsets inside the action are relative to the entry: the long at 8 of the second entry
        // is at 4 + 20 + 8 = 32 in the record.
        each_entry(r, 4, count, 20, [](RecordFields& entry) {
            longs(entry, {8});
            words(entry, {12, 14});
        });
    }},
    {type_code("FENC"), [](RecordFields& r) {
        whole_entries(r, 0, 16, [](RecordFields& entry) {
            words(entry, {2, 4, 6});
            longs(entry, {8, 12});
        });
    }},
    {type_code("SCDA"), [](RecordFields& r) {
        // Eight words come first, then longs up to the end.
        word_run(r, 0, 16);
        long_run(r, 16, size_of(r));
    }},
    {type_code("POBJ"), [](RecordFields& r) {
        // These two calls also convert the words at 0 and 2, so the lists below must leave those
        // out. The pair then selects the fields from 74 on; a pair without a case gets only the
        // common words at 6 and 8.
        const int kind = deciding_word(r, 0), sub_kind = deciding_word(r, 2);
        words(r, {6, 8});
        if (kind == 0 && sub_kind == 0) {
            words(r, {76, 80, 82, 84, 86, 88, 90, 92});
        } else if (kind == 3 && sub_kind == 2) {
            words(r, {74, 76, 78, 80, 82, 84, 88, 90, 92, 94, 96, 98, 100});
        } else if (kind == 1) {
            switch (sub_kind) {
            case 8:
                longs(r, {76, 80, 84});
                words(r, {88, 90, 92, 94});
                break;
            case 11:
                longs(r, {74});
                words(r, {78, 80});
                break;
            case 12: words(r, {76, 78}); break;
            case 18: longs(r, {74}); break;
            case 22: words(r, {74, 76, 78}); break;
            case 23:
            case 24: words(r, {74, 76}); break;
            case 26: words(r, {74, 76, 78, 80, 82, 84, 86, 88}); break;
            case 27: words(r, {74, 76, 78, 80}); break;
            }
        }
    }},
};

std::span<const RecordLayout> settings_layouts() { return layouts; }

}  // namespace canvora
