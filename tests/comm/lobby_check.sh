#!/usr/bin/env bash
# The lobby's real service, with clients that speak to it byte by byte. `lab lobby --check` by hand takes longer and
# also judges times.
exec "$BIN/lab" lobby --check --brief
