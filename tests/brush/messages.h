/*
 * While an object of this type lives, the program's resource file is open and each alert is
 * answered with 1, its text being kept for the test to look at.
 */
#pragma once
#include "foundation/dialogs/messages.h"
#include "foundation/files/program_files.h"
#include "platform/dialogs/dialogs.h"
#include "platform/files/files.h"
#include "platform/files/resources.h"

#include <string>
#include <vector>

// Answers alerts and keeps what they said.
struct Messages {
    // Static, so that the hook reaches it without capturing an object; the constructor therefore
    // clears what an earlier test left.
    static inline std::vector<std::string> told;

    Messages()
    {
        canvora::app_res_file = canvora::mtb_open_res_file(canvora::program_folder() + "Canvora.rsr", false);
        told.clear();
        canvora::alert_answer = [](int16_t, const std::string& text) { told.push_back(text); return 1; };
    }
    ~Messages()
    {
        canvora::alert_answer = nullptr;
        canvora::mtb_close_res_file(canvora::app_res_file);
        canvora::app_res_file = canvora::no_res_file;
    }
};
