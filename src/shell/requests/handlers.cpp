#include "shell/requests/handlers.h"

#include "system/print.h"

#include <set>

using DataFunction = FeReply (*)(const FeArgs&);
using CommandFunction = void (*)(const FeArgs&);
using DrawFunction = void (*)(float, float, float, float);

// Returns the place of the name's handler, or null if no table has the name.
template<class Function>
static Function* findSlot(HandlerKind kind, std::string_view name)
{
    static std::vector<Function> handlers(FEHANDLER_names(kind).size()); // filled before main begins
    const auto index = FEHANDLER_find(kind, name);
    return index ? &handlers[*index] : nullptr;
}

template<class Function>
static void addHandler(HandlerKind kind, std::string_view name, Function handler)
{
    Function* const slot = findSlot<Function>(kind, name);
    if (!slot || *slot)
        ERROR_report("addHandler - %.*s is in no table, or has two handlers\n", int(name.size()),
                     name.data());
    *slot = handler;
}

template<class Function>
static Function findHandler(HandlerKind kind, std::string_view name)
{
    if (gRequestObserver && kind != HandlerKind::draw)
        gRequestObserver(kind, name);
    const Function* const slot = findSlot<Function>(kind, name);
    if (slot && *slot)
        return *slot;
    constexpr std::size_t kMostReports = 1000;
    static std::set<std::string, std::less<>> reported;
    if (reported.size() < kMostReports && reported.emplace(name).second)
        PRINT_message("KIVINTEGRATION - the handler %.*s is %s\n", int(name.size()), name.data(),
                      slot ? "not written" : "unknown");
    return nullptr;
}

DataHandler::DataHandler(std::string_view name, DataFunction handler)
{
    addHandler(HandlerKind::data, name, handler);
}

CommandHandler::CommandHandler(std::string_view name, CommandFunction handler)
{
    addHandler(HandlerKind::command, name, handler);
}

DrawHandler::DrawHandler(std::string_view name, DrawFunction handler)
{
    addHandler(HandlerKind::draw, name, handler);
}

FeReply KIVINTEGRATION_getData(std::string_view request)
{
    const auto handler = findHandler<DataFunction>(HandlerKind::data, FEHANDLER_nameOfRequest(request));
    return handler ? handler(FEARGS_parse(request)) : FeReply();
}

void KIVINTEGRATION_doCommand(std::string_view command, std::string_view argumentText)
{
    const auto handler = findHandler<CommandFunction>(HandlerKind::command, command);
    if (!handler)
        return;
    std::string request = std::string(command) + '?';
    if (argumentText.find('=') == argumentText.npos)
        request.append(command).append("=");
    handler(FEARGS_parse(request.append(argumentText)));
}

void FEHANDLER_draw(std::string_view name, float left, float top, float right, float bottom)
{
    if (const auto handler = findHandler<DrawFunction>(HandlerKind::draw, name))
        handler(left, top, right, bottom);
}

bool FEHANDLER_isWritten(HandlerKind kind, std::string_view name)
{
    const auto isFilled = [](const auto* slot) { return slot && *slot; };
    return kind == HandlerKind::data      ? isFilled(findSlot<DataFunction>(kind, name))
           : kind == HandlerKind::command ? isFilled(findSlot<CommandFunction>(kind, name))
                                          : isFilled(findSlot<DrawFunction>(kind, name));
}
