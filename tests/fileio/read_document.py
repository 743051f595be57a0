#!/usr/bin/env python3
"""Lists what a native document holds. Shares nothing with the program's own reader, so that
both would have to be wrong in the same way."""
import struct
import sys
import zlib

data = open(sys.argv[1], "rb").read()


def decode_huffman(block, tree, count):
    bits = (bit for byte in block for bit in ((byte >> 7) & 1, (byte >> 6) & 1, (byte >> 5) & 1, (byte >> 4) & 1,
                                              (byte >> 3) & 1, (byte >> 2) & 1, (byte >> 1) & 1, byte & 1))
    out = bytearray()
    while len(out) < count:
        left, right = tree[0]
        while left != -1:
            left, right = tree[(right if next(bits) else left) // 4]
        out.append(right)
    return out


def decode_runs(block, count):
    out, at = bytearray(), 0
    while at + 1 < len(block):
        kind, length = block[at], block[at + 1] + 1
        assert kind in (0, 1)
        out += bytes([block[at + 2]]) * length if kind else block[at + 2:at + 2 + length]
        at += 3 if kind else 2 + length
    assert len(out) == count
    return out


def coded_rows(at, rows, size, tree):
    """Bytes of the rows, planes one after the other."""
    former = bytes(size)
    for _ in range(rows):
        method, first, length = struct.unpack_from(">BBH", data, at)
        assert 6 <= length <= (size + 4) // 2 * 2 and length % 2 == 0 and method <= 2
        block = data[at + 4:at + length]
        rest = (decode_huffman(block, tree, size - 1) if method == 0 else
                block[:size - 1] if method == 1 else decode_runs(block, size - 1))
        former = bytes((a + b) & 255 for a, b in zip(bytes([first]) + rest, former))
        row, value = bytearray(), 0
        for step in former:
            value = (value + step) & 255
            row.append(value)
        yield row
        at += length


def checksum(at, rows, width, pixel_bytes, tree):
    total = 1
    if tree is None:
        return zlib.adler32(data[at:at + rows * width * pixel_bytes], total)
    for row in coded_rows(at, rows, width * pixel_bytes, tree):
        planes = [row[i * width:(i + 1) * width] for i in range(pixel_bytes)]
        total = zlib.adler32(bytes(byte for pixel in zip(*planes) for byte in pixel), total)
    return total


def counted(bytes_):
    return bytes_[1:1 + bytes_[0]].decode()


def fields(kind, chunk):
    """The settings in a chunk; others count as bytes."""
    if kind in ("PCOL", "FRNG"):
        return struct.unpack(">i", chunk)
    if kind == "NOTE":
        assert len(chunk) == 256
        return (counted(chunk),)
    if kind == "WRAP":
        return struct.unpack(">5h", chunk)
    if kind == "RULR":
        return struct.unpack(">??hii??", chunk)
    if kind == "GUID":
        return sum((struct.unpack_from(">?iI?", chunk, at) for at in range(0, len(chunk), 10)), ())
    if kind == "ANNO":
        assert len(chunk) % 40 == 0
        return sum(((*struct.unpack_from(">4h", chunk, at), chunk[at + 8:at + 40].split(b"\0")[0].decode())
                    for at in range(0, len(chunk), 40)), ())
    if kind == "MASK":
        return (*struct.unpack_from(">x?HI", chunk), counted(chunk[40:]))
    if kind == "IPAR":
        assert len(chunk) == 340
        return (*struct.unpack_from(">II?x?xh", chunk), *struct.unpack_from(">hH", chunk, 28), counted(chunk[32:288]),
                *struct.unpack_from(">I", chunk, 336),
                *(struct.unpack_from(">B3x?xhh", chunk, 10) + struct.unpack_from(">12i", chunk, 288) if chunk[10] else ()))
    return (chunk.hex(),)


def list_shape(at, indent):
    length, version, children, kind, depth = struct.unpack_from(">HHihh", data, at)
    assert (length, version, kind) == (108, 2, 2)
    count, = struct.unpack_from(">h", data, at + 86)
    print(f"{indent}shape {counted(data[at + 26:at + 58])} depth {depth} points {count}")
    at += length + 40 * (count + 1)
    note, = struct.unpack_from(">H", data, at)
    at += 2 + note + note % 2
    for _ in range(children):
        at = list_shape(at, indent + "  ")
    return at


def list_layer(base):
    (version, height, width, flags, pixels, levels, image, wet, work, directory, whole, fraction, nodes, top, left, _,
     wet_top, wet_left, wet_bottom, wet_right, chunks, following, feather) = struct.unpack_from(
         ">iHHHhhIIIIhHhhhIhhhhIII", data, base)
    assert version == 0x21000 and flags & 0x10 and (pixels, levels) == (7, 256)
    print(f"layer {width} x {height} at {left} {top} flags {flags & ~0x11} value {whole + fraction / 65536:.3f} "
          f"feather {feather}")
    if flags & 0x4000:
        assert list_shape(base + 64, "  ") == base + chunks
    if height or width:
        tree = None if flags & 1 else [struct.unpack_from(">hh", data, base + 64 + 4 * i) for i in range(nodes)]
        print("  image", checksum(base + image, height, width, 4, tree))
        if wet:
            print("  wet", wet_left, wet_top, wet_right, wet_bottom,
                  checksum(base + wet, wet_bottom - wet_top, wet_right - wet_left, 4, tree))
        if work:
            print("  work", checksum(base + work, height, width, 4, tree))
        entry = base + directory + 8 * 3
        while directory and struct.unpack_from(">I", data, entry + 4)[0]:
            pixels, _, offset = struct.unpack_from(">hhI", data, entry)
            assert pixels == 8
            print("  mask", checksum(base + offset, height, width, 1, tree))
            entry += 8
    at = base + chunks
    while True:
        length, kind, number, _, size, name = struct.unpack_from(">I4shhIh", data, at)
        if length == 0:
            break
        assert length == 18 + size + name
        kind = kind.decode()
        print(" ", kind, number, *(int(field) if isinstance(field, bool) else field
                                   for field in fields(kind, data[at + 18 + name:at + length])))
        at += length
    return following


base = 0
while True:
    following = list_layer(base)
    if following == 0:
        break
    base += following
