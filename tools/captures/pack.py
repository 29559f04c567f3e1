"""Makes device packs from trained captures: pack.py WORK PACKS

WORK is the folder in which train.py has saved the captures. Each pack becomes a folder in PACKS. It contains captures
of one amplifier at several positions of its gain knob, a picture, and rig.json, which describes how to play them.
"""
import json
import os
import re
import struct
import sys

import numpy as np

from picture import draw
from tone import fit
from train import LEVEL_DB, POSITIONS

RATE = 48000
MAKER = "Tamsin's Owl"

TONE_STACK = {"Bass": (["low_shelf", "bell"], [100, 400]), "Middle": (["bell", "high_shelf"], [500, 2000]),
              "Treble": (["high_shelf", "bell"], [1500, 500]), "Presence": (["high_shelf"], [2800])}
# Amplifiers whose tone controls come before most of the distortion
TONE_BEFORE_DISTORTION = ("tarn", "tarn-drive", "kettle")
# Amplifiers with a "Bright" switch, which is a small capacitor across the gain knob
BRIGHT = ("tarn", "tarn-drive")
HEADROOM_DB = 2    # keeps the loudest notes of a clean sound below the limiter
PACKS = [
    dict(folder="Alder Crunch", name="Crunch", model="Alder", amp="alder", tone_type="crunch", tubes=5, tone=TONE_STACK,
         voicing="From slight breakup to crunch, depending on your picking"),
    dict(folder="Alder Lead", name="Lead", model="Alder", amp="alder-lead", tone_type="hi-gain", tubes=6,
         tone=TONE_STACK, voicing="One more gain stage, for long lead notes"),
    dict(folder="Gritstone", name="Gritstone", model="Gritstone", amp="gritstone", tone_type="modern", tubes=6,
         tone=TONE_STACK | {"Depth": (["bell"], [90])}, voicing="Tight and strongly distorted, for low tunings"),
    dict(folder="Kettle", name="Kettle", model="Kettle", amp="kettle", tone_type="edge", tubes=3,
         tone={"Tone": (["high_shelf", "bell"], [2500, 6000])}, voicing="Small and warm, distorts early"),
    # The clean channel compresses less than the drive channel. If both were equally loud for loud playing, the clean
    # channel would be much too quiet for quiet playing. The values of trim_db are a compromise.
    dict(folder="Tarn Clean", name="Clean", model="Tarn", amp="tarn", tone_type="clean", tubes=4, tone=TONE_STACK,
         voicing="Clean up to high levels", trim_db=0.8),
    dict(folder="Tarn Drive", name="Drive", model="Tarn", amp="tarn-drive", tone_type="edge", tubes=5, tone=TONE_STACK,
         voicing="Soft distortion with long sustain", trim_db=-3.6),
]


def layers_of(weights):
    """Yields the weights of both layer arrays for a constant input, where the taps of each kernel can be added up."""
    position = 0

    def take(*shape):
        nonlocal position
        size = int(np.prod(shape))
        position += size
        return weights[position - size:position].reshape(shape).astype(float)

    for c, inputs, heads, bias in ((16, 1, 8, False), (8, 16, 1, True)):
        rechannel = take(c, inputs)
        layers = [(take(c, c, 3).sum(2), take(c), take(c, 1), take(c, c), take(c)) for _ in range(10)]
        yield rechannel, layers, take(heads, c), take(heads) if bias else np.zeros(heads)


def output_for_silence(weights):
    """Returns the capture's output for silence, before the final scaling."""
    x, head = np.zeros(1), 0
    for rechannel, layers, last, bias in layers_of(weights[:-1]):
        x = rechannel @ x
        for taps, offset, _, out, out_offset in layers:
            z = np.tanh(taps @ x + offset)
            head = head + z
            x = x + out @ z + out_offset
        head = last @ head + bias
    return head[0]


def capture(weights, in_phase):
    """Returns the content of a .vodo file. Removes the DC offset of the capture, and inverts it unless `in_phase`."""
    weights = weights.copy()
    weights[-2] -= output_for_silence(weights)
    if not in_phase:
        weights[-10:-1] *= -1
    array = dict(condition_size=1, kernel_size=3, dilations=[2 ** i for i in range(10)], activation="Tanh", gated=False)
    text = json.dumps(dict(
        version="0.5.4", architecture="WaveNet", sample_rate=RATE, weights=0,
        config=dict(layers=[dict(input_size=1, channels=16, head_size=8, head_bias=False, **array),
                            dict(input_size=16, channels=8, head_size=1, head_bias=True, **array)],
                    head=None, head_scale=float(f"{weights[-1]:.6g}")),
        metadata=dict(loudness=LEVEL_DB, input_level_dbu=12.2, output_level_dbu=12.2))).encode()
    planes = weights.astype("<f4").view(np.uint8).reshape(-1, 4).T.tobytes()
    head = b"VODO" + bytes([2, 0, 0, 1]) + struct.pack("<HI", 0, len(text))
    return head + text + struct.pack("<II", 1, len(weights)) + planes


def output_gain_db(played):
    """Returns the gain for the output of a capture. Peaks may lie 8 dB above the RMS level. A sound with higher peaks
    is turned down by half of the difference."""
    crest = 20 * np.log10(np.abs(played).max() / np.sqrt(np.mean(played ** 2)))
    return min(0, (8 - crest) / 2) - HEADROOM_DB


def tone_controls(circuit, spec):
    """Yields the tone controls of an amplifier for rig.json."""
    for knob, (kinds, start) in spec["tone"].items():
        sections, worst = fit(circuit, spec["amp"], "treble" if knob == "Tone" else knob.lower(), kinds, start)
        print(f"{spec['folder']}: {knob} follows the circuit within {worst:.1f} dB", flush=True)
        is_before = spec["amp"] in TONE_BEFORE_DISTORTION and knob not in ("Presence", "Depth")
        yield {"name": knob, "sweep": 100, "reference": "50",
               "placement": "pre" if is_before else "post", "sections": sections}
    if spec["amp"] in BRIGHT:
        shelf = {"type": "high_shelf", "hz": 2200.0, "q": 0.6, "gain_db": 6.0}
        yield {"name": "Bright", "reference": "Off", "placement": "pre",
               "positions": [{"value": "Off", "sections": []}, {"value": "On", "sections": [shelf]}]}


def write_pack(work, packs, spec):
    folder = f"{packs}/{spec['folder']}"
    os.makedirs(folder, exist_ok=True)
    guitar = np.fromfile(f"{work}/check.f32", "f4")
    files = []
    for position in POSITIONS:
        base, step = f"{work}/{spec['amp']}-{position:g}", str(round(position * 10))
        played = np.fromfile(f"{base}.check", "f4").astype(float)
        with open(f"{folder}/gain-{step}.vodo", "wb") as f:
            f.write(capture(np.fromfile(f"{base}.weights", "f4"), np.dot(guitar, played) > 0))
        files.append({"file": f"gain-{step}.vodo", "settings": {"Gain": step},
                      "output_db": round(output_gain_db(played) + spec.get("trim_db", 0), 1),
                      "esr": float(open(f"{base}.log").read().split()[-1])})
    draw(spec["model"], f"{folder}/front.webp")
    dial = {"name": "Gain", "role": "gain", "sweep": 100, "values": [f["settings"]["Gain"] for f in files],
            "labels": [f"{p:g}" for p in POSITIONS]}
    device = {"kind": "nam", "slot": "amp", "gear": {"make": MAKER, "model": spec["model"], "type": "amp"},
              "tone_type": spec["tone_type"], "voicing": spec["voicing"],
              "circuit": f"tube:{spec['tubes']},transformer", "controls": [dial], "files": files,
              "tone": list(tone_controls(f"{work}/circuit", spec))}
    pack = {"format": "wrenrig", "schema": 5, "rig_id": "tamsinsowl." + spec["folder"].lower().replace(" ", "-"),
            "family_id": "tamsinsowl." + spec["model"].lower(), "name": spec["name"], "picture": "front.webp",
            "chain": [device]}
    with open(f"{folder}/rig.json", "w") as f:
        text = json.dumps(pack, indent=1)
        # Write each list or object on a single line if it contains no other list or object.
        f.write(re.sub(r"[\[{][^][{}]*[]}]", lambda match: " ".join(match[0].split()), text) + "\n")


if __name__ == "__main__":
    for spec in PACKS:
        write_pack(*sys.argv[1:3], spec)
