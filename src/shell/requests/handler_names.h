// The names of all requests that a menu may send to the game. The movie compiler refuses any other name, and
// the handlers (handlers.h) are kept in the order of these tables.
//
// Only about three in five of them are sent by a screen. Before you change a handler, search content/movies/
// for its name: if it isn't there, the screens use another request for the same purpose.
#pragma once

#include <optional>
#include <span>
#include <string_view>

enum class HandlerKind
{
    data,    // answers with a reply
    command, // acts, and answers nothing
    draw     // draws 3D content into a rectangle of a movie
};

std::span<const std::string_view> FEHANDLER_names(HandlerKind kind); // sorted
// Returns the name's index in its table. Case matters only for HandlerKind::draw.
std::optional<std::size_t> FEHANDLER_find(HandlerKind kind, std::string_view name);
// Returns the handler's name in a data request: what stands before the "?", or without one, before a ".".
std::string_view FEHANDLER_nameOfRequest(std::string_view request);
