import { readList, readText } from '#lib/read.ts'
import type { EmailBlock } from './emailBlocks.ts'

/** What the blocks of an email say, without their look. */
export const plainText = (blocks: readonly EmailBlock[]): string =>
  blocks
    .flatMap(({ content }) => [
      readText(content.text, ''),
      ...readList(content.columns).map((column) => readText(column, '')),
    ])
    .filter(Boolean)
    .join('\n\n')
