#!/usr/bin/python3
"""systemnames.py systems.tsv countries.tsv [proj.db]: writes the last three columns of the table of coordinate systems:
their order in lists, the words of other names by which people look for them, and the countries that they are for, where
these are not all countries of their groups.

Grids of a whole country come first, then zones and local grids, each on the newest datum first, then those of islands
far from the country's land, and old datums last. Longitudes from Ferro follow those from Greenwich. What is made for
other work than surveying follows from 1000 on. A country's old grid counts as its grid until it has one on a datum
that GNSS uses. Dates, areas and uses are those of the EPSG register. A system that is for none of its groups'
countries has a hyphen for them."""
import collections, re, sqlite3, sys

undated = {'World Geodetic System 1984 ensemble': 1984, 'European Terrestrial Reference System 1989 ensemble': 1989,
           'NAD83 (High Accuracy Reference Network)': 1994}
other_work = re.compile(r'statistic|(?<!and )small scale|environment|oil and gas|LNG|military|remote sensing|polar|smaller'
                        r'|presentation|state-wide|analysis|hydrography|no official|prior to|railway|tunnel|web|earth obs'
                        r'|5m level', re.I)


def read_register(path):
    """By EPSG code: the datum's year, whether GNSS positions need a shift to it, and areas with what they are used for."""
    register = sqlite3.connect(path)
    found = {}
    for table, geodetic in ('projected_crs', 'c.geodetic_crs_code'), ('geodetic_crs', 'c.code'):
        for code, datum, date, axis in register.execute(f"""SELECT c.code, d.name, d.publication_date, e.semi_major_axis
                FROM {table} c JOIN geodetic_crs g ON g.auth_name = 'EPSG' AND g.code = {geodetic}
                JOIN geodetic_datum d ON d.auth_name = 'EPSG' AND d.code = g.datum_code
                JOIN ellipsoid e ON e.auth_name = 'EPSG' AND e.code = d.ellipsoid_code WHERE c.auth_name = 'EPSG'"""):
            year = int(date[:4]) if date else undated.get(datum, 1900)
            found[str(code)] = {'year': year, 'is_old': abs(axis - 6378137) > 1, 'uses': []}
    for code, *use in register.execute("""SELECT u.object_code, x.name, s.scope, x.south_lat, x.north_lat, x.west_lon,
            x.east_lon FROM usage u JOIN extent x ON x.auth_name = 'EPSG' AND x.code = u.extent_code
            JOIN scope s ON s.auth_name = 'EPSG' AND s.code = u.scope_code
            WHERE u.object_table_name IN ('projected_crs', 'geodetic_crs') AND u.object_auth_name = 'EPSG'
            AND x.west_lon IS NOT NULL"""):
        if str(code) in found:
            name, scope, south, north, west, east = use
            area = south, north, west, east if east >= west else east + 360
            country, _, part = name.partition(' - ')
            is_surveying = not other_work.search(scope) and ('offshore' not in name or 'onshore' in name)
            is_whole = part in ('', 'onshore', 'mainland', 'mainland - onshore')
            found[str(code)]['uses'].append((country, is_surveying, is_whole, area))
    return found


def union(areas):
    """Of countries on both sides of the date line, too."""
    turn = 360 if any(west > 90 for _, _, west, _ in areas) else 0
    south, north, west, east = zip(*[(s, n, w + turn, e + turn) if w < -90 else (s, n, w, e) for s, n, w, e in areas])
    return min(south), max(north), min(west), max(east)


def size(area): return (area[1] - area[0]) * (area[3] - area[2])


def shared(area, land):
    """How much of the land lies in the area, also across the date line."""
    south, north = max(area[0], land[0]), min(area[1], land[1])
    widths = [min(area[3] + turn, land[3]) - max(area[2] + turn, land[2]) for turn in (-360, 0, 360)]
    return max(0, north - south) * max(0, *widths)


def order_group(systems, lands):
    """Yields the sort key of each (name, facts)."""
    in_country, in_series = collections.defaultdict(list), collections.defaultdict(list)
    series_of = lambda name: re.sub(r'\d+( \d\d)?', '#', name)
    uses = [(series_of(name), facts, country, is_whole, area) for name, facts in systems
            for country, is_surveying, is_whole, area in facts['uses'] if is_surveying]
    for series, _, country, _, area in uses:
        in_country[country].append(area)
        in_series[series, country].append(area)
    largest = max([size(union(areas)) for areas in in_country.values()], default=0)

    def serves_country(country, is_whole, area):
        return size(area) > 0.03 * largest and (is_whole or size(area) > 0.7 * size(union(in_country[country])))

    has_new_grid = any(serves_country(*use) and not facts['is_old'] for _, facts, *use in uses)
    renewed = {country for _, facts, country, *_ in uses if not facts['is_old']}

    def key_of_use(series, facts, country, is_whole, area):
        zones = in_series[series, country]
        width = sorted(east - west for south, north, west, east in zones)[len(zones) // 2]
        is_series = len(zones) > 1 and size(union(zones)) > 0.5 * size(union(in_country[country]))
        is_grid = ('UTM' not in series and serves_country(country, is_whole, area)
                   and not (facts['is_old'] and (has_new_grid or country in renewed)))
        rank = 0 if is_grid else 2 if facts['is_old'] else 1
        is_far = rank == 1 and lands.get(country) and not shared(area, lands[country])
        return rank, bool(is_far), -facts['year'], 2 if not is_series else 0 if width > 4.5 else 1

    datums = {name.partition(' / ')[0] for name, _ in systems}
    for name, facts in systems:
        rank, *others = min([key_of_use(*use) for use in uses if use[1] is facts], default=(3, False, -facts['year'], 2))
        datum = name.partition(' / ')[0]
        yield rank, re.sub(r' \([A-Z][a-z]+\)$', '', datum) in datums - {datum}, *others


# Names in daily use that the register lacks: part of the system's name, and what people write for it.
unregistered = [(r'Gauss-Kruger zone (\d+)', r'GK\1'), (r'Hartebeesthoek94 / Lo(\d+)', r'WG\1'), ('/ LV95', 'MN95'),
                ('/ LV03$', 'MN03'), ('Monte Mario / Italy', 'Gauss-Boaga'), ('Portugal TM06', 'PT-TM06'),
                ('/ Greek Grid', 'EGSA87'), ('GDA94 / MGA', 'MGA94'), ('GDA2020 / MGA', 'MGA2020'), (r'zone I\b', '1'),
                (r'zone II\b', '2'), (r'zone III\b', '3'), (r'zone IV\b', '4')]


def read_other_names(path):
    """By EPSG code: the words of the system's own other names, and the abbreviations of its datum and projection, whose
    written names would lead to other countries."""
    names, register = collections.defaultdict(list), sqlite3.connect(path)
    for code, name in register.execute("""SELECT code, alt_name FROM alias_name
            WHERE table_name = 'projected_crs' AND auth_name = 'EPSG' AND source = 'EPSG'"""):
        if 'alias remarks' not in name:
            names[str(code)] += re.split(r'[ /(),\[\]]+', name)
    for code, name in register.execute("""WITH other AS (
            SELECT code AS datum, alt_name AS name FROM alias_name
            WHERE table_name = 'geodetic_datum' AND auth_name = 'EPSG' AND source = 'EPSG'
            UNION SELECT g.datum_code, a.alt_name FROM alias_name a JOIN geodetic_crs g ON g.auth_name = 'EPSG'
            AND g.code = a.code WHERE a.table_name = 'geodetic_crs' AND a.auth_name = 'EPSG' AND a.source = 'EPSG'
            AND a.alt_name NOT LIKE 'DGN-95%') -- which is Indonesia's own datum, not WGS 84
            SELECT c.code, other.name FROM projected_crs c JOIN geodetic_crs g ON g.auth_name = 'EPSG'
            AND g.code = c.geodetic_crs_code JOIN other ON other.datum = g.datum_code WHERE c.auth_name = 'EPSG'
            UNION SELECT c.code, v.name FROM projected_crs c JOIN conversion_table v ON v.auth_name = 'EPSG'
            AND v.code = c.conversion_code WHERE c.auth_name = 'EPSG'"""):
        names[str(code)] += re.findall(r'^[A-Z][A-Z-]*\d{2,}\b|^[A-Z-]{3,}$', name)
    return names


def read_lands(path, countries):
    """By country, without its sea where the register tells the land."""
    areas = {name: area for name, *area in sqlite3.connect(path).execute("""SELECT name, south_lat, north_lat, west_lon,
        CASE WHEN east_lon < west_lon THEN east_lon + 360 ELSE east_lon END FROM extent
        WHERE auth_name = 'EPSG' AND west_lon IS NOT NULL""")}
    parts = ' - onshore', ' - mainland onshore', ' - mainland - onshore', ' - mainland', ''
    return {country: next((areas[country + part] for part in parts if country + part in areas), None)
            for country in countries}


def is_for(country, uses, lands):
    """A zone of the continent counts where it covers some of the country, not just its sea or an edge."""
    others = [area for name, _, _, area in uses if name not in lands]
    land = lands[country]
    if any(name == country for name, *_ in uses) or (others and not land):
        return True
    return any(shared(area, land) > 0.1 * min(size(area), size(land)) for area in others)


def main(table, countries, register='/usr/share/proj/proj.db'):
    facts, other_names = read_register(register), read_other_names(register)
    groups_of = {line.split('\t')[0]: line.split('\t')[2].split() for line in open(countries, encoding='utf-8')
                 if not line.startswith('#')}
    lands = read_lands(register, groups_of)
    lines = [line.split('\t') for line in open(table, encoding='utf-8').read().splitlines()]
    groups = collections.defaultdict(list)
    for line in lines:
        groups[line[1]].append(line)
    keys = {}
    for group in groups.values():
        for line, key in zip(group, order_group([(line[3], facts[line[5]]) for line in group], lands)):
            keys[line[0]] = key
    places = {key: place + (1000 if key[0] == 3 else 0) for place, key in enumerate(sorted(set(keys.values())))}
    with open(table, 'w', encoding='utf-8') as out:
        for line in lines:
            known = re.split(r'[ /(),.]+', (line[0] + ' ' + line[3]).lower())
            spoken = [match.expand(name) for part, name in unregistered if (match := re.search(part, line[3]))]
            words = [word for word in dict.fromkeys(other_names[line[5]] + spoken) if word and word.lower() not in known]
            uses, its_groups = facts[line[5]]['uses'], {line[1], *line[6].split()}
            possible = [country for country in groups_of if its_groups & {*groups_of[country]}]
            meant = [country for country in possible if is_for(country, uses, lands)]
            if possible and not meant:
                meant = ['-'] if any(name not in lands for name, *_ in uses) else possible
            print(*(line + [''])[:7], places[keys[line[0]]], ' '.join(words),
                  '' if meant == possible else ', '.join(meant), sep='\t', file=out)


if __name__ == '__main__':
    main(*sys.argv[1:])
