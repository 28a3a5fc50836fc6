#!/usr/bin/env bash
# Two games meet in a real lobby, play and report their match. `lab lobby --play` by hand also kills one of them, and
# cuts the line between them.
. tools/scripts/needs_networks
exec "$BIN/lab" lobby --play --brief
