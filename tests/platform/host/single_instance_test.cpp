/*
 * Starts copies of the program as child processes and checks who becomes the first instance and
 * which documents reach it. The test process holds the claim itself, and documents arrive as
 * open_documents events in its own queue, which end_of_copy reads while a child runs.
 */
#include "platform/host/host.h"
#include "platform/host/single_instance.h"

#include <gtest/gtest.h>

#include <csignal>
#include <filesystem>
#include <sys/socket.h>
#include <sys/un.h>
#include <sys/wait.h>
#include <unistd.h>

using namespace canvora;

static std::string settings_folder() { return getenv("XDG_DATA_HOME"); }

// A later start of the program, from another screen and another login. Its end status tells
// what became of the claim.
static pid_t start_copy(const std::vector<std::string>& documents, bool stay = false)
{
    const pid_t child = fork();
    if (child == 0) {
        setenv("DISPLAY", ":77.0", 1);
        setenv("XDG_RUNTIME_DIR", "/", 1);
        setenv("XDG_ACTIVATION_TOKEN", "from a file manager", 1);
        const Claim claim = claim_program(settings_folder(), documents);
        if (stay)
            pause();
        // Ends the child at once, without the exit handlers it shares with the test process.
        _exit(int(claim));
    }
    return child;
}

static Claim end_of_copy(pid_t child, std::vector<host::Event>& received)
{
    int status = 0;
    // Waiting without a pause would give next_event no turn, and the documents arrive through it.
    while (waitpid(child, &status, WNOHANG) == 0) {
        host::Event event;
        if (host::next_event(event, 10) && event.kind == host::Kind::open_documents)
            received.push_back(event);
    }
    return Claim(WEXITSTATUS(status));
}

// Any program of the user's may talk to the socket.
static void send_packets(const std::vector<std::string>& packets)
{
    sockaddr_un address = {};
    address.sun_family = AF_UNIX;
    for (const auto& entry : std::filesystem::directory_iterator(settings_folder())) {
        // The address starts zeroed and its last byte isn't written, so the path stays terminated.
        if (entry.path().extension() == ".socket")
            entry.path().string().copy(address.sun_path, sizeof address.sun_path - 1);
    }
    const int connection = socket(AF_UNIX, SOCK_SEQPACKET, 0);
    ASSERT_EQ(connect(connection, reinterpret_cast<sockaddr*>(&address), sizeof address), 0) << address.sun_path;
    // If the receiver has already hung up, the send fails instead of ending the test with SIGPIPE.
    for (const std::string& packet : packets)
        send(connection, packet.data(), packet.size(), MSG_NOSIGNAL);
    close(connection);
}

TEST(SingleInstance, LaterStartsHandTheirDocumentsOver)
{
    // A copy that was killed leaves its socket behind.
    const pid_t crashed = start_copy({}, true);
    // Gives the copy time to make its claim before it is killed.
    usleep(100000);
    kill(crashed, SIGKILL);
    waitpid(crashed, nullptr, 0);

    ASSERT_EQ(claim_program(settings_folder(), {}), Claim::first);
    ASSERT_TRUE(host::open({0, 0, 400, 300}, "Test"));
    std::vector<host::Event> received;
    // 3009 characters, to see that a long path arrives whole.
    const std::string long_name = "/tmp/" + std::string(3000, 'x') + ".rif";
    EXPECT_EQ(end_of_copy(start_copy({"a b.rif", long_name}), received), Claim::handed_over);
    EXPECT_EQ(end_of_copy(start_copy({}), received), Claim::handed_over);
    ASSERT_EQ(received.size(), 2u);
    // The copy makes a relative name absolute with its working folder, which may differ from the
    // first instance's. A start without documents still sends an event, with no paths.
    EXPECT_EQ(received[0].paths, (std::vector{std::filesystem::current_path().string() + "/a b.rif", long_name}));
    EXPECT_TRUE(received[1].paths.empty());

    // A relative path, one of 5001 characters, one with a zero byte inside, a list without the
    // closing "." and a connection that sends nothing.
    const std::vector<std::string> bad[] = {
        {"relative.rif", "."}, {"/" + std::string(5000, 'x'), "."}, {std::string("/a\0b", 4), "."}, {"/unfinished.rif"}, {},
    };
    for (const auto& packets : bad)
        send_packets(packets);
    received.clear();
    EXPECT_EQ(end_of_copy(start_copy({"/last.rif"}), received), Claim::handed_over);
    // Had one of the bad lists been accepted, its event would be counted here too.
    ASSERT_EQ(received.size(), 1u);
    EXPECT_EQ(received[0].paths, std::vector<std::string>{"/last.rif"});

    release_program();
    host::close();
    EXPECT_EQ(end_of_copy(start_copy({}), received), Claim::first);
}
