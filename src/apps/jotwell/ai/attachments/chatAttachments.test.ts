import { expect, it } from 'vitest'
import {
  type ChatAttachment,
  detectImageFormat,
  mergeAttachments,
  readImageAttachment,
} from './chatAttachments.ts'

const megabyte = 1024 * 1024
const file = (kind: 'image' | 'pdf', name: string, megabytes = 1) =>
  ({ kind, name, sizeBytes: megabytes * megabyte }) as ChatAttachment

it('takes as many attachments as a message may carry, and says why others stay out', () => {
  const present = [file('image', 'a', 4), file('image', 'b', 4)]
  const added = [
    file('image', 'large', 3),
    file('image', 'small', 2),
    file('pdf', '1'),
    file('pdf', '2'),
    file('pdf', '3'),
    file('pdf', '4'),
  ]
  const { merged, rejected } = mergeAttachments(present, added)
  expect(merged.map(({ name }) => name)).toEqual(['a', 'b', 'small', '1', '2', '3'])
  expect(rejected).toEqual([
    'large (10 MB image total per message)',
    '4 (max 6 attachments per message)',
  ])
})

it('reads pictures of the known kinds up to their limit', async () => {
  expect(detectImageFormat('', 'Scan.PNG')).toBe('png')
  expect(detectImageFormat('image/svg+xml', 'a.svg')).toBeUndefined()
  const picture = (size: number) => new File([new Uint8Array(size)], 'a.png', { type: 'image/png' })
  expect(await readImageAttachment(picture(4 * megabyte))).toMatchObject({ format: 'png' })
  expect(await readImageAttachment(picture(4 * megabyte + 1))).toEqual({
    error: 'a.png is larger than 4 MB',
  })
})
