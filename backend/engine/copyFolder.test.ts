import { mkdir, mkdtemp, readdir, readFile, rm, utimes, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { copyFolder } from './copyFolder.ts'

it('brings an earlier copy up to date, whoever wrote in either', async () => {
  const home = await mkdtemp(join(tmpdir(), 'copy-'))
  const [source, target] = [join(home, 'source'), join(home, 'target')]
  await mkdir(join(source, 'base'), { recursive: true })
  const hour = new Date(Date.now() - 3_600_000)
  const write = async (name: string, text: string, time = hour) => {
    await writeFile(join(source, name), text)
    await utimes(join(source, name), time, time)
  }
  for (const name of ['base/same', 'base/changed', 'base/gone', 'used']) await write(name, 'old')
  await copyFolder(source, target, ['log'])
  await write('base/changed', 'new', new Date())
  await write('base/added', 'new')
  await rm(join(source, 'base/gone'))
  await writeFile(join(target, 'used'), 'own')
  await writeFile(join(target, 'log'), 'own')
  await copyFolder(source, target, ['log'])
  expect((await readdir(join(target, 'base'))).sort()).toEqual(['added', 'changed', 'same'])
  const texts = ['base/same', 'base/changed', 'base/added', 'used', 'log'].map((name) =>
    readFile(join(target, name), 'utf8'),
  )
  expect(await Promise.all(texts)).toEqual(['old', 'new', 'new', 'old', 'own'])
  await rm(home, { recursive: true })
})
