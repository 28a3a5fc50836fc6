#include "db/rating.h"

namespace DB
{

PositionClass PositionClassOf(int position)
{
    if (position < 0 || position > 32)
        return PositionClass::none;
    // The first position of each class; the classes follow each other as in PositionClass.
    constexpr std::array kFirst = {0, 1, 2, 4, 7, 9, 14, 16, 19, 21, 29, 32};
    const auto next = std::upper_bound(kFirst.begin(), kFirst.end(), position);
    return PositionClass(next - kFirst.begin() - 1);
}

int OverallRating(const RatedSkills& s, PositionClass position)
{
    // The weights are floats on purpose: they are slightly larger than the tenths that they stand for, so a
    // sum that ends in .5 is always rounded up.
    constexpr double kTenth = 0.1f, kFifth = 0.2f, kThird = 0.3f, kMost = 0.4f;
    double sum = 0;
    switch (position)
    {
    case PositionClass::keeper:
        sum = kMost * (s.reflexes + s.handling) + kFifth * s.rushing;
        break;
    case PositionClass::sweeper:
        sum = kThird * (s.tackling + s.marking) + kTenth * (s.passing + s.heading) + kFifth * s.ballControl;
        break;
    case PositionClass::rightBack:
    case PositionClass::centreBack:
    case PositionClass::leftBack:
        sum = kThird * (s.tackling + s.marking) + kTenth * (s.passing + s.ballControl) + kFifth * s.heading;
        break;
    case PositionClass::defensiveMidfielder:
    case PositionClass::rightMidfielder:
    case PositionClass::centreMidfielder:
    case PositionClass::leftMidfielder:
        sum = kTenth * (s.longBalls + s.heading + s.dribbling) + kFifth * (s.tackling + s.ballControl) +
              kThird * s.passing;
        break;
    case PositionClass::attackingMidfielder:
        sum = kTenth * (s.shotAccuracy + s.longBalls + s.heading) + kFifth * (s.dribbling + s.ballControl) +
              kThird * s.passing;
        break;
    case PositionClass::striker:
        sum = kThird * (s.shotPower + s.shotAccuracy) + kTenth * (s.dribbling + s.ballControl) +
              kFifth * s.heading;
        break;
    case PositionClass::none:
    case PositionClass::substitute:
        return -1;
    }
    return int(sum + 0.5);
}

} // namespace DB
