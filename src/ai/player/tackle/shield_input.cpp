#include "ai/player/tackle/shield_input.h"

void ShieldInput::addFrame(int frame)
{
    if (m_count > 0 && m_frames[slot(m_count - 1)] == frame)
        return;
    if (m_count < kEntries)
        m_count++;
    else
        m_first = (m_first + 1) % kEntries;
    m_frames[slot(m_count - 1)] = frame;
    m_directions[slot(m_count - 1)] = kStickAtRest;
}

void ShieldInput::setDirection(int frame, float turn)
{
    static constexpr StickDirection kByQuarter[] = {kStickAhead, kStickLeft, kStickBack, kStickRight};
    addFrame(frame);
    m_directions[slot(m_count - 1)] = kByQuarter[(std::lround(MATCHMATH_wrapTurn(turn) * 4) + 4) % 4];
}

std::optional<int> ShieldInput::match(const Animation::Sequence& move) const
{
    constexpr int kSteps = 4, kDirectionBits = 5;
    constexpr std::uint32_t kRequiredMask = (1 << kDirectionBits) - 1;
    const Animation::SequenceEvent* const pattern = move.findEvent(Animation::EventKind::stickPattern);
    if (!pattern)
        return {};
    std::optional<int> began;
    int step = 0;
    for (int index = 0; index < m_count; index++)
    {
        const std::uint32_t word = pattern->words[step], direction = m_directions[slot(index)];
        if (direction & word >> kDirectionBits)
            began.reset();
        else if (direction & word & kRequiredMask)
        {
            if (step == 0)
                began = m_frames[slot(index)];
            // A pattern of fewer than four steps ends with an empty one.
            if (++step == kSteps || pattern->words[step] == 0)
                return began;
        }
    }
    return {};
}
