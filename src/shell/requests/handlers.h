// The menus reach the game only through named handlers. A handler joins from its own file, under one of the
// names in handler_names.cpp:
//
//     static const DataHandler kScreen("data_screen", [](const FeArgs& arguments) { … return reply; });
//     static const CommandHandler kStart("game_start", [](const FeArgs&) { … });
//
// Main thread only.
#pragma once

#include "shell/requests/arguments.h"
#include "shell/requests/handler_names.h"
#include "shell/requests/reply.h"

#include <functional>

// The constructors end the program if the name is in no table or has a handler already.
struct DataHandler
{
    DataHandler(std::string_view name, FeReply (*handler)(const FeArgs&));
};
struct CommandHandler
{
    CommandHandler(std::string_view name, void (*handler)(const FeArgs&));
};
struct DrawHandler
{
    // The rectangle is in pixels of the picture.
    DrawHandler(std::string_view name, void (*handler)(float left, float top, float right, float bottom));
};

// A name without a handler does nothing, gives an empty reply, and is reported once in the log.
FeReply KIVINTEGRATION_getData(std::string_view request);
// An argument text without "=" becomes the value of an argument that is named like the command.
void KIVINTEGRATION_doCommand(std::string_view command, std::string_view argumentText);
void FEHANDLER_draw(std::string_view name, float left, float top, float right, float bottom);

bool FEHANDLER_isWritten(HandlerKind kind, std::string_view name);
// For tools: called before every data request and command, with the handler's name.
inline std::function<void(HandlerKind kind, std::string_view name)> gRequestObserver;
