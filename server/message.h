// One message to clients. It is written once, whoever gets it:
//     Message(LobbyEvent::kMessage).text("N", sender).text("T", line).bytes()
#pragma once

#include "comm/service/messages.h"
#include "comm/service/tag_field.h"
#include "comm/service/tag_message.h"
#include "system/assert.h"

namespace Server
{

class Message
{
public:
    explicit Message(TagCode command, TagCode status = 0) : m_command(command), m_status(status) {}

    Message& text(std::string_view tag, std::string_view value)
    {
        return check(TagFieldPutString(m_body, tag, value));
    }
    Message& number(std::string_view tag, std::int32_t value)
    {
        return check(TagFieldPutInt(m_body, tag, value));
    }
    Message& flags(std::string_view tag, std::uint32_t bits)
    {
        return check(TagFieldPutFlags(m_body, tag, bits));
    }
    Message& address(std::string_view tag, std::uint32_t host)
    {
        return check(TagFieldPutAddr(m_body, tag, host));
    }
    Message& binary(std::string_view tag, std::span<const std::byte> value)
    {
        return check(TagFieldPutBinary(m_body, tag, value));
    }
    Message& date(std::string_view tag, std::uint32_t seconds)
    {
        return check(TagFieldPutDate(m_body, tag, seconds));
    }
    // A whole text of lines "TAG=value" in place of what is there. What players have typed must go through
    // text().
    Message& lines(std::string_view text) { return check(TagFieldCopy(m_body, text)); }

    TagCode command() const { return m_command; }
    std::string_view body() const { return m_body.data(); }
    std::vector<std::byte> bytes() const
    {
        std::vector<std::byte> result;
        TagMessageAppend(result, m_command, m_status, m_body.data());
        return result;
    }

private:
    Message& check([[maybe_unused]] int length)
    {
        VORN_ASSERT(length >= 0);
        return *this;
    }

    TagCode m_command, m_status;
    std::array<char, 4096> m_body{""};
};

} // namespace Server
