#include "lab/lab.h"

#include "forge/text/words.h"
#include "system/number.h"

namespace Lab
{

std::vector<const Subject*>& subjects()
{
    static std::vector<const Subject*> all;
    return all;
}

Subject::Subject(std::string n, std::string s, std::vector<Option> o, Show f)
    : name(std::move(n)), summary(std::move(s)), options(std::move(o)), show(std::move(f))
{
    subjects().push_back(this);
}

// Returns the words of the form of the option with this name, or none if there is no such option.
static std::vector<std::string> findForm(std::span<const Option> options, std::string_view name)
{
    for (const Option& option : options)
        if (auto form = Forge::splitWords(std::string(option.form)); form[0] == name)
            return form;
    return {};
}

static std::size_t mostPlainWords(std::span<const Option> options)
{
    std::size_t most = 0;
    for (const Option& option : options)
    {
        if (option.form.starts_with("--") || option.form == kSettingsOption.form)
            continue;
        if (option.form.ends_with("..."))
            return SIZE_MAX;
        ++most;
    }
    return most;
}

std::optional<Arguments> Arguments::parse(std::span<const Option> options, std::span<const std::string> words)
{
    const auto refuse = [](const std::string& word, const std::string& reason)
    {
        std::fprintf(stderr, "lab: %s: %s (--help lists the options)\n", word.c_str(), reason.c_str());
        return std::nullopt;
    };
    const bool takesSettings = !findForm(options, "SETTING=VALUE").empty();
    Arguments result;
    for (std::size_t i = 0; i < words.size(); ++i)
    {
        const std::string& word = words[i];
        if (word.starts_with('-'))
        {
            const std::vector<std::string> form = findForm(options, word);
            if (form.empty())
                return refuse(word, "no such option");
            std::vector<std::string>& values = result.m_options[word];
            for (const std::string& placeholder : std::span(form).subspan(1))
            {
                if (++i == words.size() || words[i].starts_with("--"))
                    return refuse(word, placeholder + " is missing");
                const auto number = NUMBER_read<int>(words[i]);
                if (placeholder == "N" && !number)
                    return refuse(word, words[i] + " is no whole number");
                if (placeholder == "COUNT" && number.value_or(0) < 1)
                    return refuse(word, words[i] + " is no whole number from 1 on");
                values.push_back(words[i]);
            }
        }
        else if (takesSettings && word.find('=') != std::string::npos)
            result.m_settings.push_back(word);
        else if (result.m_words.size() < mostPlainWords(options))
            result.m_words.push_back(word);
        else
            return refuse(word, "not expected here");
    }
    return result;
}

std::vector<std::string> Arguments::values(std::string_view option) const
{
    const auto found = m_options.find(option);
    return found == m_options.end() ? std::vector<std::string>() : found->second;
}

std::string Arguments::value(std::string_view option, std::string_view otherwise) const
{
    const std::vector<std::string> all = values(option);
    return all.empty() ? std::string(otherwise) : all.front();
}

int Arguments::number(std::string_view option, int otherwise) const
{
    return NUMBER_read<int>(value(option)).value_or(otherwise);
}

} // namespace Lab
