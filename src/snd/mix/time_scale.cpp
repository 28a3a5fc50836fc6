#include "snd/mix/time_scale.h"

#include "snd/codec/source.h"

static constexpr std::size_t kMarksBegin = 6;

bool SndTimeScaler::areMarks(std::span<const std::byte> marks)
{
    return marks.size() > kMarksBegin && marks[1] != std::byte(0);
}

SndTimeScaler::SndTimeScaler(std::span<const std::byte> marks, const SndSource& source)
    : SndStage(SndOrder::timeScaler), m_marks(marks.subspan(kMarksBegin)), m_source(source),
      m_segment(2 * int(marks[1])), m_inputLeft(SND_readBigEndian(marks.subspan(2, 4)))
{
}

void SndTimeScaler::setTempo(int tempo)
{
    m_ratio = std::clamp(float(tempo) / 4096, 0.5f, 2.0f);
}

int SndTimeScaler::process(int count, float* work, float* out)
{
    for (int done = 0; done < count;)
    {
        if (m_ready == 0)
            if (const int result = build(work); result < 1)
            {
                if (done == 0)
                    return result;
                std::fill(out + done, out + count, 0.0f);
                return 1;
            }
        const int piece = std::min(count - done, m_ready);
        std::copy_n(m_output.begin() + m_next, piece, out + done);
        m_next += piece;
        m_ready -= piece;
        done += piece;
    }
    return 1;
}

// How many samples to add to this segment, or with a minus to leave out of this and the next: what brings the
// length nearest to the one that is wanted.
int SndTimeScaler::decide()
{
    if (m_inputLeft < 2 * m_segment || m_marks.empty())
        return 0;
    const auto segment = float(m_segment), wanted = m_ratio * segment;
    const int length = std::min(int(m_marks[0]) + m_segment / 2, m_segment);
    const float asItIs = m_error + segment - wanted;
    const bool shorter = m_ratio < 1;
    const float changed = shorter ? m_error + (2 * segment - float(length)) - 2 * wanted
                                  : m_error + (segment + float(length)) - wanted;
    const bool change = std::abs(asItIs) >= std::abs(changed);
    m_error = change ? changed : asItIs;
    m_marks = m_marks.subspan(std::min<std::size_t>(change && shorter ? 2 : 1, m_marks.size()));
    return !change ? 0 : shorter ? -length : length;
}

int SndTimeScaler::pull(int wanted, float* work)
{
    const int missing = wanted - m_held;
    if (missing <= 0)
        return 1;
    // The source must be asked even if it has no samples ready, because this call also tells it that its
    // previous samples were used.
    if (const int ready = m_source.samplesReady(); ready > 0 && ready < missing)
        return 0;
    const int result = upstream->process(missing, work, m_input.data() + m_held);
    if (result == 1)
        m_held = wanted;
    return result;
}

// The next piece of output.
int SndTimeScaler::build(float* work)
{
    const auto segment = std::size_t(m_segment);
    // What is left behind the last whole segment comes as it is.
    const int wanted = m_inputLeft >= 2 * m_segment ? 2 * m_segment : std::clamp(m_inputLeft, 1, m_segment);
    const int result = pull(wanted, work);
    if (result == 0 || (result < 0 && m_held == 0))
        return result;
    m_next = 0;
    const int change = result < 0 ? 0 : decide();
    const auto length = std::size_t(std::abs(change));
    const float* const in = m_input.data();
    // Goes over from one place of the sound to another within a segment.
    const auto blend = [&](float* out, const float* from, const float* to)
    {
        for (std::size_t i = 0; i < segment; ++i)
            out[i] = from[i] + (to[i] - from[i]) * (float(i) / float(segment));
    };

    int used = std::min(m_segment, m_held);
    m_ready = used + change;
    if (change > 0)
    {
        std::copy_n(in, length, m_output.begin());
        blend(m_output.data() + length, in + length, in);
    }
    else if (change < 0)
    {
        used = 2 * m_segment;
        m_ready = used + change;
        blend(m_output.data(), in, in + length);
        std::copy(in + segment + length, in + 2 * segment, m_output.data() + segment);
    }
    else
        std::copy_n(in, used, m_output.begin());
    m_inputLeft = std::max(m_inputLeft - used, 0);
    m_held -= used;
    std::copy_n(in + used, m_held, m_input.begin());
    return 1;
}
