#!/usr/bin/env bash
# Whoever may not use sudo is asked for a password once, and then told what to run as root.
set -euo pipefail
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
# A system on which cmake is missing, for an ordinary user.
cat > "$folder/dpkg-query" <<'END'
#!/bin/sh
for package; do :; done
[ "$package" = cmake ] || echo installed
END
cat > "$folder/id" <<'END'
#!/bin/sh
echo 1000
END
cat > "$folder/sudo" <<'END'
#!/bin/sh
echo "otto is not in the sudoers file." >&2
exit 1
END
chmod +x "$folder"/*

if PATH=$folder:$PATH tools/scripts/packages play > "$folder/log" 2>&1; then
    echo "packages reported success"; exit 1
fi
[ "$(grep -c sudoers "$folder/log")" = 1 ] && grep -q '^apt update; apt install .* cmake$' "$folder/log" ||
    { cat "$folder/log"; exit 1; }
