#!/usr/bin/env python3
"""Writes the texts of the factory cabinet designs from table.txt, in the exact form in which the program writes one."""

import pathlib
import re

here = pathlib.Path(__file__).parent
apostrophes = {"ANCESTORS TALE": "ANCESTOR'S TALE", "NEPTUNES ARCS": "NEPTUNE'S ARCS"}


def name_and_style(kind, resource, horn):
    """ "rock-03-8x10-stack" is "ROCK · 8x10 STACK"; "2x10-closed" is a typical design, named by its parts. """
    named = re.fullmatch(r"([a-z]+1?2?)-\d\d-(\d+x\d+)-(.+)", resource)
    if named:
        style, layout, nickname = named.groups()
        style = {"modern": "Metal", "top12": "Top 12"}.get(style, style.capitalize())
        nickname = nickname.upper().replace("-", " ")
        separator = " · " if kind == "bass" else ": "
        return f"{style.upper()}{separator}{layout} {apostrophes.get(nickname, nickname)}", style

    layout, *parts = resource.removesuffix("-horn").split("-")
    name = " ".join([layout, *parts]).replace("-", " ")
    name = layout + name[len(layout):].upper()
    if kind == "guitar":
        return f"{name}: SM57+RIBBON", "Typical"
    return f"{name} {'NO HORN' if horn == 'off' else 'HORN ' + horn} · MD421+U47", "Typical"


def mic(table, fields):
    model, x, y, distance, angle = fields
    return ["", f"[mic.{table}]", "on = true", f'model = "{model}"', f"x = {float(x):.3f}", f"y = {float(y):.3f}",
            f"distance = {float(distance):.3f}", f"angle = {float(angle):.1f}"]


def equaliser(fields):
    if fields == ["-"]:
        return []

    high_pass, low_pass = (field.split("/") for field in fields[:2])
    bells = [field.split(":") for field in fields[2:]]
    bells += [["250", "0", "1"], ["800", "0", "1"], ["3500", "0", "1"]][len(bells):]
    lines = ["", "[eq]", "on = true", f"high_pass = {high_pass[0]}", f"low_pass = {low_pass[0]}",
             f"high_pass_slope = {high_pass[1]}", f"low_pass_slope = {low_pass[1]}"]
    for number, (hz, db, q) in enumerate(bells, 1):
        lines += ["", f"[eq.bell{number}]", f"hz = {hz}", f"db = {float(db):.1f}", f"q = {float(q):.2f}"]
    return lines


def design(row):
    kind, resource, box, back, speaker, cone, wall, horn, blend, *rest = row
    name, style = name_and_style(kind, resource, horn)
    lines = [f'name = "{name}"', f'style = "{style}"', "cabir = 1", f'box = "{box}"', f'back = "{back}"']
    lines += [f'speaker = "{speaker}"'] if speaker != "-" else []
    lines += ["wall = true"] if wall == "wall" else []
    lines += [f'cone = "{cone}"'] if cone != "-" else []
    lines += [f"horn = {'false' if horn == 'off' else 'true'}", f"horn_db = {0 if horn == 'off' else int(horn)}",
              f"blend = {float(blend):.3f}", "align = true", "invert = false"]
    lines += mic("a", rest[:5]) + mic("b", rest[5:10]) + ["shift = 0.000"] + equaliser(rest[10:])
    return here / kind / f"{resource}.toml", "\n".join(lines) + "\n"


for line in (here / "table.txt").read_text().splitlines():
    if line and not line.startswith("#"):
        file, text = design(line.split())
        file.write_text(text)
