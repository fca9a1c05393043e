import { isObject, type JsonObject } from '../read.ts'

interface Block {
  id: string
}

const byId = <B extends Block>(blocks: readonly B[]) =>
  new Map(blocks.map((block) => [block.id, block]))
const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

/**
 * What two people made of the same blocks, `opened` being what both began with. Each keeps what they wrote: where both
 * changed one block, or one removed what the other changed, both texts stay, one below the other. With `merge` one
 * block is made of two that both changed: a step that stands there twice would be taken twice.
 */
export function mergeBlocks<B extends Block>(
  opened: readonly B[],
  own: readonly B[],
  theirs: readonly B[],
  merge?: (opened: B, own: B, theirs: B) => B,
): { blocks: B[]; isDoubled: boolean } {
  const [before, now, kept] = [byId(opened), byId(theirs), byId(own)]
  let isDoubled = false
  const blocks = own.flatMap((block) => {
    const [was, is] = [before.get(block.id), now.get(block.id)]
    if (!was || isSame(was, is) || isSame(block, is)) return [block]
    if (isSame(was, block)) return is ? [is] : []
    if (!is) return [block]
    if (merge) return [merge(was, block, is)]
    isDoubled = true
    // The same one each time that it is worked out.
    let id = `${is.id}+`
    while (now.has(id) || kept.has(id)) id += '+'
    return [block, { ...is, id }]
  })
  // What they added, or changed after it was removed here, comes behind the block that it followed.
  for (const [place, block] of theirs.entries()) {
    if (kept.has(block.id) || isSame(before.get(block.id), block)) continue
    const former = theirs[place - 1]?.id
    blocks.splice(blocks.findIndex(({ id }) => id === former) + 1, 0, block)
  }
  return { blocks, isDoubled }
}

/** What two people made of the same settings. Where both changed one of them, the own value stands. */
export function mergeSettings<T extends object>(opened: T, own: T, theirs: T): T {
  const [before, mine, merged] = [opened, own, { ...theirs }] as JsonObject[]
  for (const key of Object.keys({ ...before, ...mine })) {
    const [was, is, now] = [before![key], mine![key], merged![key]]
    if (isSame(was, is)) continue
    if (isObject(was) && isObject(is) && isObject(now)) merged![key] = mergeSettings(was, is, now)
    else if (is === undefined) delete merged![key]
    else merged![key] = is
  }
  return merged as T
}
