// A host for the movie player that has neither screen nor game: it writes down what it is asked to do.
// `lab movie`, the tests and the benchmarks play their movies on it. The player runs while one exists.
#pragma once

#include "forge/movie/compile.h"
#include "kiv/host/player.h"

#include <map>

namespace Lab
{

class MovieHost
{
public:
    using Finder = std::function<std::optional<Forge::Movie::Images>(const std::string& movie)>;
    static Finder built(); // the game's own archives
    static Finder compiled(Forge::Movie::Sources sources);
    static Finder written(std::map<std::string, std::string> sources); // by the movies' names

    explicit MovieHost(Finder finder);
    ~MovieHost();
    MovieHost(const MovieHost&) = delete;

    // Loads it into level 0, which plays its first frame.
    void start(std::string_view movie);
    void step(int steps = 1); // each an update of 16 ms and a drawing
    void pressPad(int key);   // as the game sends it: released, and under four sources
    void click(int x, int y);
    void answerLoads();

    bool loadsLate = false;                     // only in answerLoads
    std::map<std::string, std::string> answers; // to loadVariables and for `extern`

    // "trace 5", "command game_start()", "load main/01_main" …
    std::vector<std::string> log;
    std::string takeLog(); // with " | " between

    struct Drawn
    {
        std::string what; // "text Hello", "shape 3", "mask 3", "unmask 3", "control TYPE TARGET"
        KivMatrix matrix;
        KivColourTransform colour;
        KivTextRequest text = {}; // without its two texts
    };
    std::vector<Drawn> drawn; // by the last step

    // What the player has of the host's, and has not given back.
    struct Held
    {
        long blocks, texts, movies, handles;
        bool operator==(const Held&) const = default;
    };
    static Held held();

private:
    void install();
    void load(const std::string& movie, KivLoadRequest* request);

    Finder m_finder;
    std::vector<KivLoadRequest*> m_waiting;
    KivMatrix m_matrix;
    KivColourTransform m_colour;
};

} // namespace Lab
