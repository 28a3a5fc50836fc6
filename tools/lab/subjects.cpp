#include "lab/lab.h"

namespace Lab
{

std::vector<const Subject*>& subjects()
{
    static std::vector<const Subject*> all;
    return all;
}

Subject::Subject(std::string n, std::string s, Show f)
    : name(std::move(n)), summary(std::move(s)), show(std::move(f))
{
    subjects().push_back(this);
}

bool Arguments::has(std::string_view option) const
{
    return std::find(m_words.begin(), m_words.end(), option) != m_words.end();
}

std::string Arguments::value(std::string_view option, std::string_view otherwise) const
{
    const auto at = std::find(m_words.begin(), m_words.end(), option);
    return at == m_words.end() || at + 1 == m_words.end() ? std::string(otherwise) : *(at + 1);
}

int Arguments::number(std::string_view option, int otherwise) const
{
    const std::string text = value(option);
    return text.empty() ? otherwise : std::atoi(text.c_str());
}

std::vector<std::string> Arguments::settings() const
{
    std::vector<std::string> settings = m_words;
    std::erase_if(settings, [](const std::string& word) { return word.find('=') == std::string::npos; });
    return settings;
}

} // namespace Lab
