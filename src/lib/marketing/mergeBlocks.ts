import type { EmailBlock } from './emailBlocks.ts'

const isSame = (a: EmailBlock, b: EmailBlock) => JSON.stringify(a) === JSON.stringify(b)

/**
 * What two people made of the same email at once: each block as whoever touched it left it. Where both did, and in the
 * order of the blocks, one's own holds.
 */
export function mergeBlocks(
  before: readonly EmailBlock[],
  own: readonly EmailBlock[],
  theirs: readonly EmailBlock[],
): EmailBlock[] {
  const find = (blocks: readonly EmailBlock[], { id }: EmailBlock) =>
    blocks.find((block) => block.id === id)
  const merged = own.flatMap((block) => {
    const old = find(before, block)
    const isUntouched = old && isSame(old, block)
    return isUntouched ? (find(theirs, block) ?? []) : block
  })
  for (const [place, block] of theirs.entries()) {
    if (find(before, block) || find(merged, block)) continue
    const neighbour = theirs[place - 1]
    merged.splice(merged.findIndex(({ id }) => id === neighbour?.id) + 1, 0, block)
  }
  return merged
}
