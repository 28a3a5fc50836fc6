#!/usr/bin/env bash
# A session in the lobby, with every answer that a service can give.
exec "$BIN/lab" lobby --polls --brief
