import { expect, it } from 'vitest'
import { readByIds } from './readByIds.ts'

it('asks for many records in parts that fit into an address, and for each once', async () => {
  const ids = Array.from({ length: 120 }, (_, i) => `id-${i}`)
  const asked: number[] = []
  const found = await readByIds([...ids, 'id-0'], async (some) => {
    asked.push(some.length)
    return { data: some, error: null }
  })
  expect([asked, found]).toEqual([[50, 50, 20], ids])
  const refused = async () => ({ data: null, error: { message: 'Not you', code: '42501' } })
  await expect(readByIds(ids, refused)).rejects.toThrow()
  expect(await readByIds([], refused)).toEqual([])
})
