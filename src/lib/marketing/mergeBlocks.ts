interface Block {
  id: string
}

const byId = <Own extends Block>(blocks: readonly Own[]) =>
  new Map(blocks.map((block) => [block.id, block]))
const isSame = (one: Block | undefined, other: Block | undefined) =>
  JSON.stringify(one) === JSON.stringify(other)

/**
 * What two people made of the same blocks, `opened` being what both began with. Each keeps what they wrote: where both
 * changed one block, or one removed what the other changed, both texts stay, one below the other.
 */
export function mergeBlocks<Own extends Block>(
  opened: readonly Own[],
  own: readonly Own[],
  theirs: readonly Own[],
): { blocks: Own[]; isDoubled: boolean } {
  const [before, now, kept] = [byId(opened), byId(theirs), byId(own)]
  let isDoubled = false
  const blocks = own.flatMap((block) => {
    const [was, is] = [before.get(block.id), now.get(block.id)]
    if (!was || isSame(was, is) || isSame(block, is)) return [block]
    if (isSame(was, block)) return is ? [is] : []
    if (!is) return [block]
    isDoubled = true
    return [block, { ...is, id: crypto.randomUUID() }]
  })
  // What they added, or changed after it was removed here, comes behind the block that it followed.
  for (const [place, block] of theirs.entries()) {
    if (kept.has(block.id) || isSame(before.get(block.id), block)) continue
    const former = theirs[place - 1]?.id
    blocks.splice(blocks.findIndex(({ id }) => id === former) + 1, 0, block)
  }
  return { blocks, isDoubled }
}
