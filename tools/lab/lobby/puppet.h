// A lobby's service that answers as a check wants it to. It runs in a process of its own, and the check in
// another one gives it orders through memory that both share.
#pragma once

#include "comm/service/tag_message.h"
#include "lab/link/machines.h"

namespace Lab
{

class Puppet
{
public:
    Puppet() : m_port(freePort()) {}
    std::uint16_t port() const { return m_port; }

    int run() const; // in the puppet's process, until end()

    // ---- From the other process

    enum class Manner
    {
        answer,        // with the status and text that are given
        answerAnother, // as if another request had been made
        silence,
        hangUp
    };
    // From now on. Every other command is answered with success.
    void whenAsked(TagCode command, Manner manner, TagCode status = 0, std::string_view text = {}) const;
    // Says something by itself. Returns when it has been sent.
    void say(TagCode command, std::string_view text) const;
    // The text of the last message with that command; nothing if there was none since whenAsked().
    std::string heard(TagCode command) const;
    void end() const { m_orders->ends = true; }

private:
    struct Line
    {
        TagCode command, status;
        std::array<char, 1500> text;
    };
    struct Orders
    {
        std::atomic<bool> speaks, ends;
        Manner manner;
        Line answer, said;
        std::array<Line, 32> heard; // the last ones
        std::atomic<unsigned> countHeard;
    };
    class Stage;

    std::uint16_t m_port;
    Shared<Orders> m_orders;
};

// Runs the check in one process and its puppet in another, on a network of their own. The check gets an empty
// folder for saved files. Returns false if it fails or takes longer. Call this before this process has
// started a thread.
bool checkWithPuppet(int seconds,
                     const std::function<bool(const Puppet& puppet, const std::string& folder)>& check);

} // namespace Lab
