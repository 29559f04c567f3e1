#!/bin/sh
# Checks that the source files in the current folder and its subfolders include headers of exactly the given modules:
#   check-includes.sh OWN_NAME MODULE...
own=$1
shift
included=$(grep -rhoE '#include ("[^"]*/|<juce_)' --include='*.cpp' --include='*.h' . |
    sed 's/.*<juce_/framework/; s/.*"//; s,/$,,' | grep -vx "$own" | sort -u)

wrong=0
for module in $included; do
    case " $* " in
        *" $module "*) ;;
        *) echo "$own includes headers of $module. Add it to USES in the CMakeLists.txt of $own."; wrong=1 ;;
    esac
done
for module in "$@"; do
    if ! echo "$included" | grep -qx "$module"; then
        echo "$own includes no header of $module. Remove it from USES in the CMakeLists.txt of $own."
        wrong=1
    fi
done
exit $wrong
