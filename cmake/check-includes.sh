#!/bin/sh
# Checks that the sources in and below the current folder include headers of exactly the modules that its USES names.
#   check-includes.sh OWN_NAME MODULE...
own=$1
shift
included=$(grep -rhoE '#include ("[^"]*/|<juce_)' --include='*.cpp' --include='*.h' . |
    sed 's/.*<juce_/framework/; s/.*"//; s,/$,,' | grep -vx "$own" | sort -u)

wrong=0
for module in $included; do
    case " $* " in
        *" $module "*) ;;
        *) echo "$own includes $module, which its USES does not name"; wrong=1 ;;
    esac
done
for module in "$@"; do
    echo "$included" | grep -qx "$module" || { echo "$own names $module in its USES and does not include it"; wrong=1; }
done
exit $wrong
