// One conversation with the Discord that runs on this machine. For discord.cpp alone.
#pragma once

#include "base/descriptor.h"
#include "desktop/discord.h"

#include <optional>
#include <string>
#include <string_view>

namespace desktop::discord {

class Connection {
public:
    explicit Connection(const std::string& application_id);  // throws std::runtime_error, as set_activity does

    void set_activity(const std::optional<Activity>&);

private:
    void send(std::uint32_t kind, std::string_view content);
    void await_reply();
    std::string receive(std::size_t size);

    const base::Descriptor socket_;
};

}  // namespace desktop::discord
