#pragma once
#include "platform/files/resources.h"

#include <vector>

namespace canvora {

// Changes to one resource file that are written together or not at all. The file is current for
// as long as this lives, and read anew if another program has changed it: look up what is to be changed
// only now.
class ResourceChanges {
public:
    explicit ResourceChanges(ResFile changed) : file(changed), scope(changed) {}
    ~ResourceChanges() { take_back(); }             // what wasn't written
    void put(std::vector<uint8_t> data, uint32_t type, int16_t id, std::string_view name);
    void remove(uint32_t type, int16_t id);         // need not exist
    void fail() { failed = true; }                  // for a reason of the caller's: write takes all back
    [[nodiscard]] bool write();                     // false: the resources are as they were

private:
    void remember(uint32_t type, int16_t id);
    void take_back();
    ResFile file;
    ResFileScope scope;
    std::vector<Resource> before;                   // not `loaded`: there was none
    bool failed = !res_file_writable(file) || !mtb_renew_res_file(file);
};

}  // namespace canvora
