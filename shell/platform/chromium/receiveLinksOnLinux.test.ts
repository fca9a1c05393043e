import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, it, vi } from 'vitest'
import { receiveLinksOnLinux } from './receiveLinksOnLinux.ts'

afterEach(() => vi.unstubAllEnvs())

it('quotes only what needs it, since some desktops start a program by its name with the quotes', async () => {
  const home = await mkdtemp(join(tmpdir(), 'links-'))
  vi.stubEnv('XDG_DATA_HOME', home)
  vi.stubEnv('XDG_CONFIG_HOME', home)
  const names = { productName: 'Sharewick', appId: 'org.x', protocol: 'sharewick' }
  const identity = { ...names, userData: '', icon: '/logo.png' }
  receiveLinksOnLinux(identity, ['/usr/bin/node', '/home/ann/my $apps/100%.ts', '--target=x'])
  const entry = await readFile(join(home, 'applications/org.x.desktop'), 'utf8')
  expect(entry).toContain('\nExec=/usr/bin/node "/home/ann/my \\\\$apps/100%%.ts" --target=x %u\n')
  await rm(home, { recursive: true, maxRetries: 10 })
})
