#pragma once

namespace Lab
{

// Packs and unpacks a voice and a crowd in each codec: size, signal-to-noise ratio and speed.
void showCodecs();

} // namespace Lab
