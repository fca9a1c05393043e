import { expect, it } from 'vitest'
import { inParts } from './inParts.ts'

it('asks for many records in parts that fit into an address', async () => {
  const ids = Array.from({ length: 120 }, (_, i) => `id-${i}`)
  const asked: number[] = []
  const found = await inParts(ids, async (part) => {
    asked.push(part.length)
    return { data: part, error: null }
  })
  expect([asked, found]).toEqual([[50, 50, 20], ids])
  const refused = async () => ({ data: null, error: { message: 'Not you', code: '42501' } })
  await expect(inParts(ids, refused)).rejects.toThrow()
  expect(await inParts([], refused)).toEqual([])
})
