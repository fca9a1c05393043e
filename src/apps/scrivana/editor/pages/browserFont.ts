/** Bits of a part of a composed sign. */
const hasWords = 0x0001
const hasScale = 0x0008
const goesOn = 0x0020
const hasTwoScales = 0x0040
const hasMatrix = 0x0080
const hasInstructions = 0x0100

/**
 * A font of the papers as browsers take it. Its files have no instructions for coarse screens, but some composed signs
 * still announce them, and a browser refuses the whole font for one such sign.
 */
export function browserFont(file: Uint8Array): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(file)
  const data = new DataView(bytes.buffer)
  const tables = new Map<string, number>()
  for (let i = 0; i < data.getUint16(4); i += 1) {
    const at = 12 + 16 * i
    const name = String.fromCharCode(...bytes.subarray(at, at + 4))
    tables.set(name, data.getUint32(at + 8))
  }
  const [glyf, loca, head, maxp] = ['glyf', 'loca', 'head', 'maxp'].map((name) => tables.get(name)!)
  const isLong = data.getInt16(head! + 50) === 1
  const startOf = (sign: number) =>
    isLong ? data.getUint32(loca! + 4 * sign) : 2 * data.getUint16(loca! + 2 * sign)
  for (let sign = 0; sign < data.getUint16(maxp! + 4); sign += 1) {
    const start = glyf! + startOf(sign)
    if (startOf(sign + 1) === startOf(sign) || data.getInt16(start) >= 0) continue
    for (let at = start + 10; ; ) {
      const flags = data.getUint16(at)
      data.setUint16(at, flags & ~hasInstructions)
      at += flags & hasWords ? 8 : 6
      at += flags & hasScale ? 2 : flags & hasTwoScales ? 4 : flags & hasMatrix ? 8 : 0
      if (!(flags & goesOn)) break
    }
  }
  return bytes
}
