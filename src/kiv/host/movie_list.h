// Which movie goes where: a place on the stage waits here until its movie has been loaded.
#pragma once

#include "kiv/display/object.h"

class KivMovieList
{
public:
    // Empties the target at once. The path starts at _level0; an empty name only empties.
    void LoadInto(std::string_view movie, std::string_view targetPath);
    void LoadInto(std::string_view movie, KivDisplayObject& target);
    // Starts the movies that have arrived, and runs their first frame's scripts.
    void Advance();
    void forget(const KivDisplayObject& target); // it has left the stage

private:
    struct KivMovieAttachment
    {
        KivObjectPtr request;
        KivDisplayObject* target;
    };

    KivVector<KivMovieAttachment> m_waiting;
    KivVector<KivObjectPtr> m_arrivals;
};
