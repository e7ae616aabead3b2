#!/usr/bin/env python3
"""Works out where the roads of a LandXML file are, from nothing but the file: roadvalues.py ROAD.xml > ROAD.csv
Spirals are summed up from their curvature, vertical curves are offsets from their tangents. Lines of the result:
  point,ALIGNMENT,STATION,OFFSET,EASTING,NORTHING,ELEVATION     on the road and 20 to both sides, around every joint
  section,ALIGNMENT,STATION,SURFACE,PAIR,EASTING,NORTHING,ELEVATION
An elevation that the file doesn't give is left out."""
import math
import sys
import xml.etree.ElementTree as ET

STEPS = 400
ASIDE = 20


def tag(node):
    return node.tag.rsplit('}')[-1]


def kids(node, *names):
    return [child for child in node if tag(child) in names]


def numbers(node):
    return [float(word) for word in node.text.split()]


def place(node, name):
    values = numbers(kids(node, name)[0])
    return complex(values[1], values[0])  # east + i north


def heading(vector):
    """Radians, clockwise from north."""
    return math.atan2(vector.real, vector.imag)


def towards(azimuth):
    return complex(math.sin(azimuth), math.cos(azimuth))


class Line:
    def __init__(self, node):
        self.start, end = place(node, 'Start'), place(node, 'End')
        self.length, self.azimuth = abs(end - self.start), heading(end - self.start)

    def at(self, s):
        return self.start + s * towards(self.azimuth), self.azimuth


class Curve:
    def __init__(self, node):
        self.start, self.centre, end = place(node, 'Start'), place(node, 'Center'), place(node, 'End')
        self.turn = 1 if node.get('rot') == 'cw' else -1
        self.radius = abs(self.start - self.centre)
        swept = self.turn * (heading(end - self.centre) - heading(self.start - self.centre))
        self.length = self.radius * (swept % (2 * math.pi))

    def at(self, s):
        ray = heading(self.start - self.centre) + self.turn * s / self.radius
        return self.centre + self.radius * towards(ray), ray + self.turn * math.pi / 2


class Spiral:
    def __init__(self, node):
        self.length = float(node.get('length'))
        turn = 1 if node.get('rot') == 'cw' else -1
        start, point, end = place(node, 'Start'), place(node, 'PI'), place(node, 'End')
        self.is_entry = node.get('radiusStart') == 'INF'
        radius = float(node.get('radiusEnd' if self.is_entry else 'radiusStart'))
        self.tangent = start if self.is_entry else end
        self.azimuth = heading(point - self.tangent)
        self.bend = (turn if self.is_entry else -turn) / (radius * self.length)  # curvature gained per length

    def at(self, s):
        way = s if self.is_entry else self.length - s
        azimuth = lambda t: self.azimuth + self.bend * t * t / 2
        step = way / STEPS
        total = sum(((1, 4)[i % 2] + (i % 2 == 0 and 0 < i < STEPS)) * towards(azimuth(i * step)) for i in range(STEPS + 1))
        return self.tangent + total * step / 3, azimuth(way) + (0 if self.is_entry else math.pi)


def elevation(profile, internal):
    """The grade line, and within a curve the offset from it."""
    marks = [(*numbers(mark), mark) for mark in profile]
    grade = lambda i: (marks[i + 1][1] - marks[i][1]) / (marks[i + 1][0] - marks[i][0])
    for i in range(len(marks) - 1):
        # Stations of profiles are rounded: the grades at both ends count 0.01 farther.
        if marks[i][0] - 0.01 * (i == 0) <= internal <= marks[i + 1][0] + 0.01 * (i == len(marks) - 2):
            height = marks[i][1] + (internal - marks[i][0]) * grade(i)
            for j in (i, i + 1):
                station, level, mark = marks[j]
                if tag(mark) == 'PVI':
                    continue
                before, after = grade(j - 1), grade(j)
                away = internal - station
                if tag(mark) == 'CircCurve':
                    # The circle that touches both grades: its centre lies on the bisector of the angle.
                    radius, low, high = float(mark.get('radius')), math.atan(before), math.atan(after)
                    side = -1 if after < before else 1
                    reach = radius / math.cos((high - low) / 2)
                    centre = station - side * reach * math.sin((low + high) / 2), level + side * reach * math.cos((low + high) / 2)
                    begin, end = centre[0] + side * radius * math.sin(low), centre[0] + side * radius * math.sin(high)
                    if begin < internal < end:
                        return centre[1] - side * math.sqrt(radius ** 2 - (internal - centre[0]) ** 2)
                    continue
                if tag(mark) == 'ParaCurve':
                    first = second = float(mark.get('length')) / 2
                else:
                    first, second = float(mark.get('lengthIn')), float(mark.get('lengthOut'))
                middle = first * second * (after - before) / (2 * (first + second))  # the external distance
                if -first < away <= 0:
                    return height + middle * ((away + first) / first) ** 2
                if 0 < away < second:
                    return height + middle * ((second - away) / second) ** 2
            return height
    return None


def main(path):
    print('# made by roadvalues.py from', path.rsplit('/')[-1])
    for alignment in ET.parse(path).iter():
        if tag(alignment) != 'Alignment':
            continue
        name, first = alignment.get('name'), float(alignment.get('staStart'))
        elements, joints = [], [0.0]
        for node in kids(alignment, 'CoordGeom')[0]:
            if tag(node) in ('Line', 'Curve', 'Spiral'):
                elements.append({'Line': Line, 'Curve': Curve, 'Spiral': Spiral}[tag(node)](node))
                joints.append(joints[-1] + elements[-1].length)
        equations = sorted((float(e.get('staInternal')), float(e.get('staAhead'))) for e in kids(alignment, 'StaEquation'))
        profiles = [p for group in kids(alignment, 'Profile') for p in kids(group, 'ProfAlign')]

        def shown(internal):
            passed = [(at, ahead) for at, ahead in equations if at < internal - 1e-6]
            return passed[-1][1] + internal - passed[-1][0] if passed else internal

        def beside(distance, offset):
            number = next((i for i in range(len(elements)) if distance <= joints[i + 1] + 1e-6), len(elements) - 1)
            on, azimuth = elements[number].at(distance - joints[number])
            return on + offset * towards(azimuth + math.pi / 2)

        places = {0.001, joints[-1] - 0.001}
        for at in joints[1:-1] + [internal - first for internal, _ in equations]:
            places |= {at - 1, at - 0.01, at + 0.01, at + 1}
        places |= {joints[-1] * i / 40 for i in range(1, 40)}
        for distance in sorted(places):
            height = elevation(profiles[0], first + distance) if profiles else None
            for offset in (-ASIDE, 0, ASIDE):
                at = beside(distance, offset)
                print(f'point,{name},{shown(first + distance):.6f},{offset},{at.real:.6f},{at.imag:.6f},'
                      + ('' if height is None else f'{height:.6f}'))
        for section in [s for group in kids(alignment, 'CrossSects') for s in kids(group, 'CrossSect')]:
            internal = float(section.get('sta'))
            for surface in kids(section, 'CrossSectSurf'):
                values = [value for pairs in kids(surface, 'PntList2D') for value in numbers(pairs)]
                for i in range(len(values) // 2):
                    at = beside(internal - first, values[2 * i])
                    print(f'section,{name},{shown(internal):.6f},{surface.get("name")},{i},{at.real:.6f},{at.imag:.6f},{values[2 * i + 1]:.6f}')


main(sys.argv[1])
