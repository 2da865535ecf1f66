# What others may call a machine. Sourced.

is_address() {
    local byte='(25[0-5]|2[0-4][0-9]|1[0-9][0-9]|[1-9]?[0-9])'
    [[ $1 =~ ^$byte(\.$byte){3}$ || $1 =~ ^[0-9a-fA-F]*:[0-9a-fA-F:.]*:[0-9a-fA-F.]+$ ]]
}
# Numbers alone are no name, but a mistyped address.
is_host() { is_address "$1" || [[ $1 =~ ^[A-Za-z0-9][A-Za-z0-9._-]*$ && ! $1 =~ ^[0-9.]+$ ]]; }
