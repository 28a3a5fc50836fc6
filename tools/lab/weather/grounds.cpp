// The fifteen grounds: `lab view grounds` shows them, and `lab weather --check` tells whether each is a
// building of its own that leaves the pitch in view.

#include "lab/expect.h"
#include "lab/render/checks.h"
#include "lab/view/reference_shots.h"
#include "lab/view/view_checks.h"
#include "lab/view/view_sheets.h"
#include "match/core/match.h"
#include "render/frame/projection.h"

namespace Lab
{

namespace
{

using Forge::Picture;

// The order matters: the brief checks take the last two (221 and 222) for the difference and the
// first (200) for the sight.
constexpr int kGrounds[] = {200, 201, 202, 203, 204, 205, 206, 207, 208, 209, 210, 211, 220, 221, 222};

// Returns null if the match can't be entered, so callers must test it. The settings come by value,
// as the model is appended to them.
std::unique_ptr<ShownMatch> enterGround(int model, LightCode light, std::vector<std::string> settings)
{
    // Each light has its own entry, so a new LightCode needs one here as well. With the offset
    // 150, for example, ground 203 becomes model 353.
    constexpr int kModelOffsets[] = {50, 0, 50, 100, 150, 100}; // by LightCode
    settings.push_back("STADIUM_MODEL=" + std::to_string(model + kModelOffsets[std::size_t(light)]));
    auto shown = ShownMatch::enter(settingsForLight(light, settings));
    if (shown)
        shown->step(2);
    return shown;
}

// Gives fifteen tiles in sunshine, then fifteen at night. If a single ground fails there are no
// tiles at all, rather than a sheet with gaps.
std::vector<Picture> takeGrounds(const Arguments& arguments)
{
    std::vector<Picture> tiles;
    for (const LightCode light : {LightCode::sun, LightCode::night})
        for (const int model : kGrounds)
        {
            const auto shown = enterGround(model, light, arguments.settings());
            if (!shown)
                return {};
            tiles.push_back(halvePicture(shown->picture(findReferenceShot("bowl")->view())));
        }
    return tiles;
}

// Returns for each column of the last picture the row at which the far boards begin.
std::vector<int> findBoards(const Picture& picture)
{
    constexpr float kHeight = 48, kAcross = 2356, kBehind = 3446, kHalfLength = 3180, kHalfWidth = 2070;
    constexpr int kSamples = 4000;
    // Columns that no sample falls into keep this guess of a third of the height.
    std::vector<int> rows(std::size_t(picture.width), picture.height / 3);
    const auto mark = [&](Vector3 point)
    {
        // Uses the projection that the last drawn picture has left behind, so no other view may be
        // drawn between that picture and this call.
        const Vector4 at = SGR_projectToScreen(point);
        // The clamp keeps the row within the picture, as measureDifference reads pixels up to it.
        // If several samples fall into one column, the last one counts.
        if (at.x >= 0 && at.x < float(picture.width))
            rows[std::size_t(at.x)] = std::clamp(int(at.y), 0, picture.height);
    };
    // The share runs from -1 over 0 (at i = 2000) to 1, so one loop walks along the boards at the
    // side and those behind the goal. The samples lie less than two units apart.
    for (int i = 0; i <= kSamples; ++i)
    {
        const float share = 2 * float(i) / kSamples - 1;
        mark({-kAcross, kHeight, share * kHalfLength});
        mark({share * kHalfWidth, kHeight, -kBehind});
    }
    return rows;
}

// Returns the share of the pixels above the boards that differ.
float measureDifference(const Picture& a, const Picture& b, const std::vector<int>& boards)
{
    // Both pictures must have the same size, and the boards one row for each column.
    constexpr int kNoticeable = 20;
    int differing = 0, pixels = 0;
    for (int x = 0; x < a.width; ++x)
        for (int y = 0; y < boards[x]; ++y, ++pixels)
        {
            const auto at = std::size_t(y * a.width + x);
            differing += largestChannelDifference(a.pixels[at], b.pixels[at]) > kNoticeable;
        }
    return float(differing) / float(pixels);
}

// Pictures each ground from the same view without players, then compares every pair: 105 pairs of
// fifteen grounds, or a single one in the brief form.
bool checkDifference(ViewCheck::Form form)
{
    std::vector<Picture> pictures;
    std::vector<int> boards;
    const auto models = std::span(kGrounds).last(form == ViewCheck::Form::brief ? 2 : std::size(kGrounds));
    for (const int model : models)
    {
        const auto shown = enterGround(model, LightCode::sun, {"DISABLE_PLAYERS=1"});
        if (!shown)
            return false;
        pictures.push_back(shown->picture(findReferenceShot("bowl")->view()));
        // Overwritten for each ground. The last rows serve all pairs, since the shot is the same
        // for all.
        boards = findBoards(pictures.back());
    }
    float least = 1;
    std::pair<std::size_t, std::size_t> closest;
    // With b below a, each pair is compared once and no ground with itself.
    for (std::size_t a = 0; a < pictures.size(); ++a)
        for (std::size_t b = 0; b < a; ++b)
            if (const float difference = measureDifference(pictures[a], pictures[b], boards);
                difference < least)
                least = difference, closest = {a, b};
    // The indices count within the models chosen above, not within kGrounds: in the brief form 0
    // is ground 221.
    std::printf("the grounds most alike are %d and %d\n", models[closest.first], models[closest.second]);
    // The least difference decides, so one pair that is too much alike fails the check.
    return expectWithin("above the boards they differ in % of the pixels", 100 * least, 20, 100);
}

struct Sight
{
    int places = 0, hidden = 0; // where the picture shows something else than grass
};

// Looks at places all over the pitch. Lines and goals are left out.
Sight lookAtPitch(const Picture& picture)
{
    constexpr float kStep = 60, kMargin = 40;
    constexpr int kLeastGreen = 12; // of red and green above blue, in the darkest grass
    const PitchModel& pitch = match().pitch;
    // Compares without the sign, so one entry covers the lines on both halves: -1000 and 1000 are
    // equally near to a line at 1000.
    const auto isNear = [](float value, std::initializer_list<float> lines)
    {
        return std::ranges::any_of(lines,
                                   [&](float line) { return std::fabs(std::fabs(value) - line) < kMargin; });
    };
    Sight sight;
    for (float x = kMargin - pitch.halfWidth; x < pitch.halfWidth - kMargin; x += kStep)
        for (float z = kMargin - pitch.halfLength; z < pitch.halfLength - kMargin; z += kStep)
        {
            // As in findBoards, the projection must still be that of the given picture.
            const Vector4 at = SGR_projectToScreen(Vector3{x, 0, z});
            const bool isMarked =
                isNear(z, {0, pitch.halfLength, pitch.penaltyAreaLine, pitch.goalAreaLine}) ||
                isNear(x, {0, PitchModel::kPenaltyAreaHalfWidth, PitchModel::kGoalAreaHalfWidth}) ||
                isNear(std::hypot(x, z), {PitchModel::kCentreCircleRadius}) ||
                isNear(std::hypot(x, std::fabs(z) - std::fabs(match().pitch.penaltySpots[1].z)),
                       {0, PitchModel::kCentreCircleRadius});
            // Places outside the picture are skipped before the pixel is read, and don't count as
            // hidden.
            if (isMarked || at.x < 0 || at.y < 0 || at.x >= float(picture.width) ||
                at.y >= float(picture.height))
                continue;
            const std::uint32_t pixel = picture.pixels[int(at.y) * picture.width + int(at.x)];
            const int red = int(pixel >> 16 & 255), green = int(pixel >> 8 & 255), blue = int(pixel & 255);
            ++sight.places;
            // Grass has clearly more red and green than blue: 60, 90, 40 gives 20 and passes,
            // while a grey of 80, 80, 80 gives 0 and counts as hidden.
            sight.hidden += std::min(red, green) - blue < kLeastGreen;
        }
    return sight;
}

// Looks at one ground in the brief form, otherwise at all, each from two cameras. A ground that
// fails doesn't stop the loop, so the others are still reported.
bool checkSight(ViewCheck::Form form)
{
    bool good = true;
    for (const int model :
         std::span(kGrounds).first(form == ViewCheck::Form::brief ? 1 : std::size(kGrounds)))
    {
        const auto shown = enterGround(model, LightCode::overcast, {"DISABLE_PLAYERS=1"});
        if (!shown)
            return false;
        for (const char* const shot : {"broadcast", "box"})
        {
            const Sight sight = lookAtPitch(shown->picture(findReferenceShot(shot)->view()));
            const std::string start = "ground " + std::to_string(model) + ", " + shot + ": ";
            // The lower limit on places matters: a camera that sees hardly any pitch would find
            // nothing hidden and pass. Not one hidden place is allowed.
            good &= expectWithin((start + "places looked at").c_str(), float(sight.places), 200, 10000) &
                    expectWithin((start + "hidden").c_str(), float(sight.hidden), 0, 0);
        }
    }
    return good;
}

const ViewSheet kGroundsSheet("grounds", "all fifteen grounds in sunshine and at night", takeGrounds);
const ViewCheck kDifferenceCheck("grounds: each is a building of its own", checkDifference,
                                 ViewCheck::Subject::weather);
const ViewCheck kSightCheck("grounds: none hides the pitch from the main camera", checkSight,
                            ViewCheck::Subject::weather);

} // namespace

} // namespace Lab
