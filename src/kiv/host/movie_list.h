// Tracks the movies that are being loaded and the display objects that they will be shown in.
#pragma once

#include "kiv/display/object.h"

class KivMovieList
{
public:
    // Empties the target at once and requests the movie for it. The path starts at _level0. With an empty
    // movie name the target is only emptied.
    void LoadInto(std::string_view movie, std::string_view targetPath);
    void LoadInto(std::string_view movie, KivDisplayObject& target);
    // Starts the movies that have finished loading and runs the scripts of their first frame.
    void Advance();
    // Cancels the load for a target that has been removed from the stage.
    void forget(const KivDisplayObject& target);

private:
    struct KivMovieAttachment
    {
        KivObjectPtr request;
        KivDisplayObject* target;
    };

    KivVector<KivMovieAttachment> m_waiting;
    KivVector<KivObjectPtr> m_arrivals;
};
