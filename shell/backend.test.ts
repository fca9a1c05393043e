import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openBackend } from './backend.ts'

test('products share one backend, and the remaining one takes over when the first ends', async () => {
  const data = await mkdtemp(join(tmpdir(), 'backend-'))
  const first = await openBackend({ data })
  const second = await openBackend({ data })
  expect(second.address).toEqual(first.address)

  await first.close()
  const { url, anonKey } = second.address
  const answers = () =>
    fetch(`${url}/auth/v1/settings`, { headers: { apikey: anonKey } }).then(
      (response) => response.ok,
      () => false,
    )
  await expect.poll(answers, { timeout: 20_000 }).toBe(true)
  await second.close()
  expect(await answers()).toBe(false)
  await rm(data, { recursive: true })
}, 60_000)

test('says what to do when the data folder cannot be written', async () => {
  await expect(openBackend({ data: '/dev/null/data' })).rejects.toThrow(
    "/dev/null/data can't be written",
  )
})
