#include "shell/requests/arguments.h"

#include "system/text.h"

FeArgs FEARGS_parse(std::string_view request)
{
    const std::size_t mark = request.find('?');
    FeArgs arguments{std::string(request.substr(0, mark))};
    if (mark == request.npos)
        return arguments;
    arguments.buffer = request;
    arguments.pairs.reserve(std::size_t(std::ranges::count(request, '=')));
    for (std::size_t start = mark + 1; start < request.size();)
    {
        std::size_t end = request.find('&', start);
        if (end >= request.size() - 1)
            end = request.size();
        if (const std::size_t equals = request.find('=', start); equals < end)
        {
            arguments.buffer[equals] = arguments.buffer[end] = '\0';
            arguments.pairs.push_back({start, equals + 1});
        }
        start = end + 1;
    }
    return arguments;
}

const char* FEARGS_getString(const FeArgs& arguments, std::string_view name)
{
    const char* const text = arguments.buffer.c_str();
    for (const FeArgs::Pair& pair : arguments.pairs)
        if (std::ranges::equal(std::string_view(text + pair.name), name, {}, System::lowerCase,
                               System::lowerCase))
            return text + pair.value;
    return nullptr;
}

bool FEARGS_has(const FeArgs& arguments, std::string_view name)
{
    return FEARGS_getString(arguments, name) != nullptr;
}

std::int32_t FEARGS_getIntOr(const FeArgs& arguments, std::string_view name, std::int32_t ifMissing)
{
    const char* const value = FEARGS_getString(arguments, name);
    return value ? std::int32_t(std::clamp<long>(std::strtol(value, nullptr, 10), INT32_MIN, INT32_MAX))
                 : ifMissing;
}

std::int32_t FEARGS_getInt(const FeArgs& arguments, std::string_view name)
{
    return FEARGS_getIntOr(arguments, name, 0);
}
