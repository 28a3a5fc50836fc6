// lab SUBJECT [options] runs one subject; without a subject it lists them.

#include "forge/forge.h"
#include "lab/lab.h"

static void listSubjects()
{
    std::vector<const Lab::Subject*> subjects = Lab::subjects();
    std::sort(subjects.begin(), subjects.end(), [](auto* a, auto* b) { return a->name < b->name; });
    std::printf("lab SUBJECT [options]; lab SUBJECT --help lists the options\n");
    for (const Lab::Subject* subject : subjects)
        std::printf("  %-12s %s\n", subject->name.c_str(), subject->summary.c_str());
}

static int run(const Lab::Subject& subject, const std::vector<std::string>& words)
{
    if (std::ranges::count(words, "--help") > 0)
    {
        std::printf("lab %s: %s\n", subject.name.c_str(), subject.summary.c_str());
        for (const Lab::Option& option : subject.options)
            std::printf("  %-24s %s\n", std::string(option.form).c_str(), std::string(option.help).c_str());
        return 0;
    }
    const auto arguments = Lab::Arguments::parse(subject.options, words);
    if (!arguments)
        return Lab::kUsageError;
    try
    {
        return subject.show(*arguments);
    }
    catch (const Lab::UsageError& error)
    {
        std::fprintf(stderr, "lab %s: %s\n", subject.name.c_str(), error.what());
        return Lab::kUsageError;
    }
    catch (const Forge::Error& error) // in a text that the subject compiles
    {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
}

int main(int count, char** words)
{
    const std::string_view name = count > 1 ? words[1] : "--help";
    for (const Lab::Subject* subject : Lab::subjects())
        if (subject->name == name)
            return run(*subject, {words + 2, words + count});
    listSubjects();
    return name == "--help" ? 0 : Lab::kUsageError;
}
