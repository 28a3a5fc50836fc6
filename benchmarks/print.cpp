/*
 * Times one PRINT_channelmessage call on the codec channel, with one argument.
 */
#include "system/print.h"
#include "hot_path.h"

HOT_PATH("print: message on a silent channel", at_most(20, "ns"))
{
    for (auto _ : state)
        PRINT_channelmessage(PrintChannel::codec, "%d\n", 1);
}
