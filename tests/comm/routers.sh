#!/usr/bin/env bash
# Two machines, each behind a router that lets in nothing that was not asked for, link up through the lobby's address
# service. The networks are namespaces, one set for each trial, which vanish with it.
set -euo pipefail
PATH=$PATH:/usr/sbin:/sbin # here lies nft, and the PATH of most users lacks these folders
if [ $# -eq 0 ]; then
    if ! unshare -Urnm sh -c 'mount -t tmpfs none /run && nft add table ip try && ip netns add try' 2>/dev/null; then
        echo "Skipped: this machine lacks nft or ip, or allows no networks of one's own."
        exit 77
    fi
    trials=()
    for name in lobby_elsewhere one_router other_ports host_forwards guest_forwards host_runs_lobby lobby_at_home; do
        unshare -Urnm --kill-child -pf --mount-proc "$0" $name &
        trials+=($!)
    done
    good=0
    for trial in "${trials[@]}"; do wait "$trial" || good=1; done
    exit $good
fi

mount -t tmpfs none /run
folder=$(mktemp -d /run/XXXXXX)

on() { ip netns exec "$@"; } # on NETWORK COMMAND ...
cable() { ip link add "$2" netns "$1" type veth peer name "$4" netns "$3"; } # cable NETWORK DEVICE NETWORK DEVICE
address() { on "$1" ip link set "$2" up; on "$1" ip address add "$3" dev "$2"; }
join_street() { # NETWORK ADDRESS
    cable "$1" wan street "$1"
    on street ip link set "$1" master bridge up
    address "$1" wan "$2/24"
}
join_router() { # NETWORK ROUTER ADDRESS
    cable "$1" lan "$2" "$1"
    on "$2" ip link set "$1" master lan up
    address "$1" lan "$3/24"
    on "$1" ip route add default via 192.168.0.1
}

# "masquerade" keeps the port where it can, "masquerade random" gives each target another one. FORWARD is a rule.
add_router() { # NAME ADDRESS MASQUERADE [FORWARD]
    join_street "$1" "$2"
    on "$1" ip link add lan type bridge
    address "$1" lan 192.168.0.1/24
    on "$1" sh -c 'echo 1 >/proc/sys/net/ipv4/ip_forward'
    on "$1" nft -f - <<END
table ip nat {
    chain arriving { type nat hook prerouting priority dstnat; ${4:-} }
    chain leaving { type nat hook postrouting priority srcnat; oifname "wan" $3; }
}
table ip filter {
    chain own {
        type filter hook input priority 0; policy drop;
        ct state established,related accept; iifname "lan" accept;
    }
    chain through {
        type filter hook forward priority 0; policy drop;
        ct state established,related accept; iifname "lan" accept; ct status dnat accept;
    }
}
END
}

for network in street town router1 router2 home1 home2 guestroom; do
    ip netns add $network
    on $network ip link set lo up
done
on street ip link add bridge type bridge
on street ip link set bridge up
join_street town 203.0.113.5
home() { # NUMBER MASQUERADE [FORWARD]: machines have the same address in both
    add_router "router$1" "203.0.113.1$1" "${@:2}"
    join_router "home$1" "router$1" 192.168.0.2
}

start_lobby() { # NETWORK
    on "$1" "$BIN/lobby" --test --folder "$folder" >"$folder/lobby" &
    until grep -q "lobby is open" "$folder/lobby"; do sleep 0.05; done
}

# The host and the guest, and where each asks the lobby. Returns whether they met.
meet() { # NETWORK LOBBY NETWORK LOBBY
    on "$1" "$BIN/lab" link --meet "$2" --key match --host >"$folder/host" &
    local host=$! good=0
    on "$3" "$BIN/lab" link --meet "$4" --key match >"$folder/guest" || good=1
    wait $host || good=1
    return $good
}
finish() { # TEXT EXPECTED [IN_ONE]: what both have printed, and what at least one has
    if ! grep -qE "$2" "$folder/host" || ! grep -qE "$2" "$folder/guest" ||
        ! grep -qE "${3:-$2}" "$folder/host" "$folder/guest"; then
        echo "$1: FAILED"
        cat "$folder/host" "$folder/guest"
        exit 1
    fi
    echo "$1: $(tail -1 "$folder/guest")"
}
# In seconds. On a busy machine, one of them may start much earlier than the other, and then waits for it.
in_time=('They met after' 'They met after [0-4]\.')
forward_lobby='iifname "wan" meta l4proto { tcp, udp } th dport 10400 dnat to 192.168.0.2;'

case $1 in
lobby_elsewhere)
    home 1 masquerade
    home 2 masquerade
    start_lobby town
    meet home1 203.0.113.5 home2 203.0.113.5 || true
    finish "The lobby is elsewhere" "${in_time[@]}"
    ;;
one_router)
    home 1 masquerade
    join_router guestroom router1 192.168.0.3
    start_lobby town
    meet home1 203.0.113.5 guestroom 203.0.113.5 || true
    finish "Both are behind one router" "${in_time[@]}"
    ;;
other_ports)
    home 1 "masquerade random"
    home 2 "masquerade random"
    start_lobby town
    meet home1 203.0.113.5 home2 203.0.113.5 || true
    finish "Both routers use another port for each target" "has to forward UDP port 3658"
    ;;
host_forwards | guest_forwards) # the advice that was given there
    forward_game='iifname "wan" udp dport 3658 dnat to 192.168.0.2;'
    home 1 "masquerade random" "$([ "$1" = guest_forwards ] || echo "$forward_game")"
    home 2 "masquerade random" "$([ "$1" = host_forwards ] || echo "$forward_game")"
    start_lobby town
    meet home1 203.0.113.5 home2 203.0.113.5 || true
    finish "The same, but $1" "${in_time[@]}"
    ;;
host_runs_lobby)
    home 1 masquerade "$forward_lobby"
    home 2 masquerade
    start_lobby home1
    meet home1 127.0.0.1 home2 203.0.113.11 || true
    finish "The host also runs the lobby" "${in_time[@]}"
    ;;
lobby_at_home)
    home 1 masquerade "$forward_lobby"
    home 2 masquerade
    join_router guestroom router1 192.168.0.3
    start_lobby home1
    meet guestroom 192.168.0.2 home2 203.0.113.11 || true
    finish "The host's family runs the lobby" "${in_time[@]}"
    ;;
esac
