#!/usr/bin/env python3
"""Says whether two LandXML files hold the same: landxml_compare.py ONE.xml OTHER.xml
Every element, attribute and text is compared in order, numbers to 1e-8. The root's own header, and what Quillmark says of
itself, may differ."""
import sys
import xml.etree.ElementTree as ET

OWN = '{urn:quillmark:design}'


def same_text(one, other):
    ones, others = (one or '').split(), (other or '').split()
    if len(ones) != len(others):
        return False
    for a, b in zip(ones, others):
        if a != b:
            try:
                if not abs(float(a) - float(b)) <= 1e-8:
                    return False
            except ValueError:
                return False
    return True


def local(element):
    return element.tag.rsplit('}')[-1]


def children(element):
    return [child for child in element if isinstance(child.tag, str)
            and not (local(child) == 'Application' and child.get('name') == 'Quillmark')]


def compare(one, other, path, problems):
    if not same_text(one.text, other.text):
        problems.append(f'{path}: text {one.text!r} / {other.text!r}')
    for name in sorted(set(one.keys()) | set(other.keys())):
        if not name.startswith(OWN) and not same_text(one.get(name), other.get(name)):
            problems.append(f'{path}: {name} {one.get(name)!r} / {other.get(name)!r}')
    compare_children(children(one), children(other), path, problems)


def compare_children(ones, others, path, problems):
    if [local(e) for e in ones] != [local(e) for e in others]:
        problems.append(f'{path}: children {[local(e) for e in ones][:20]} / {[local(e) for e in others][:20]}')
        return
    for number, (a, b) in enumerate(zip(ones, others), 1):
        compare(a, b, f'{path}/{local(a)}[{number}]', problems)


def main():
    roots = [ET.parse(name).getroot() for name in sys.argv[1:3]]
    # LandXML leaves the order of the root's children open.
    ordered = [sorted(children(root), key=local) for root in roots]
    problems = []
    compare_children(*ordered, 'LandXML', problems)
    print('\n'.join(problems[:50]) or f'the same: {sum(1 for _ in roots[0].iter())} elements')
    sys.exit(bool(problems))


if __name__ == '__main__':
    main()
