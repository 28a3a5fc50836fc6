// lab SUBJECT [options]. Without a subject it lists them.

#include "lab/lab.h"

int main(int count, char** words)
{
    if (count > 1)
        for (const Lab::Subject* subject : Lab::subjects())
            if (subject->name == words[1])
                return subject->show(Lab::Arguments({words + 2, words + count}));

    std::vector<const Lab::Subject*> subjects = Lab::subjects();
    std::sort(subjects.begin(), subjects.end(), [](auto* a, auto* b) { return a->name < b->name; });
    std::printf("lab SUBJECT [options]\n");
    for (const Lab::Subject* subject : subjects)
        std::printf("  %-12s %s\n", subject->name.c_str(), subject->summary.c_str());
    return count > 1 ? 1 : 0;
}
