import { execFileSync } from 'node:child_process'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { test as base, describe } from 'vitest'
import { openDesktop } from './testGround/desktop.ts'

const test = base.extend<{ desktop: Awaited<ReturnType<typeof openDesktop>> }>({
  // biome-ignore lint/correctness/noEmptyPattern: the runner reads the names of wanted fixtures here
  desktop: async ({}, use) => {
    const desktop = await openDesktop()
    await use(desktop)
    await desktop.close()
  },
})

describe.concurrent('a product in its window', () => {
  test('keeps its place from one start to the next', async ({ desktop, expect }) => {
    const { page } = desktop
    const isMaximized = () => page.run(() => window.desktopBridge!.isMaximized())
    const stored = async () =>
      JSON.parse(await readFile(join(desktop.home, '.config/Sharewick/window-state.json'), 'utf8'))
    const leave = async (exit: Promise<number | null>) => {
      page.run(() => window.desktopBridge!.forceClose()).catch(() => {})
      expect(await exit).toBe(0)
    }

    const first = desktop.start('--target=sharewick')
    expect(await page.nextLoad()).toBe('/sharewick')
    await expect.poll(isMaximized).toBe(true)
    await page.run(() => window.desktopBridge!.maximize())
    expect(await isMaximized()).toBe(false)
    expect(await page.run(() => [outerWidth, outerHeight])).toEqual([1360, 880])

    await page.run(() => {
      window.resizeTo(1100, 700)
      window.moveTo(120, 90)
    })
    const place = { x: 120, y: 90, width: 1100, height: 700 }
    await expect.poll(stored).toEqual({ isMaximized: false, ...place })
    await leave(first.exit)

    const second = desktop.start('--target=sharewick')
    await page.nextLoad()
    await expect
      .poll(() => page.run(() => [screenX, screenY, outerWidth, outerHeight]))
      .toEqual(Object.values(place))
    await page.run(() => window.desktopBridge!.maximize())
    await leave(second.exit)
    expect(await stored()).toEqual({ isMaximized: true, width: 1100, height: 700 })
  })

  test('follows links, also when a link started it', async ({ desktop, expect }) => {
    const { page } = desktop
    desktop.start('--target=sharewick', 'sharewick://desktop/reset-password?code=1#now')
    expect(await page.nextLoad()).toBe('/reset-password?code=1#now')

    const second = desktop.start('--target=sharewick', 'sharewick://captable/grants')
    expect(await second.exit).toBe(0)
    expect(await page.nextLoad()).toBe('/captable/grants')
  })

  test('hands links to the outside to the system, and only safe ones', async ({
    desktop,
    expect,
  }) => {
    const { page } = desktop
    desktop.start('--target=sharewick')
    await page.nextLoad()
    const follow = (href: string, target = '') =>
      page.run(
        ([href = '', target = '']) => {
          Object.assign(document.createElement('a'), { href, target }).click()
        },
        [href, target],
      )
    await follow('file:///etc/passwd', '_blank')
    await follow('https://example.com/new-window', '_blank')
    await follow('https://example.com/same-window')
    await expect
      .poll(desktop.openedLinks)
      .toEqual(['https://example.com/new-window', 'https://example.com/same-window'])

    const printed = await page.run(() => {
      const paper = window.open('about:blank')
      paper?.document.write('<p>A certificate</p>')
      return paper?.document.body.textContent
    })
    expect(printed).toBe('A certificate')

    await follow('/sharewick/learn', '_blank')
    expect(await page.nextLoad()).toBe('/sharewick/learn')
  })

  test('tells its page about the window and refuses what other products offer', async ({
    desktop,
    expect,
  }) => {
    const { page } = desktop
    desktop.start('--target=sharewick')
    await page.nextLoad()
    await expect.poll(() => page.run(() => window.desktopBridge!.isMaximized())).toBe(true)
    const heard = await page.run(async () => {
      const bridge = window.desktopBridge!
      const changes: (boolean | string)[] = []
      const removeFirst = bridge.onMaximizedChange((is) => changes.push(`first ${is}`))
      bridge.onMaximizedChange((is) => changes.push(is))
      removeFirst()
      await bridge.maximize()
      await bridge.maximize()
      return changes
    })
    expect(heard).toEqual([false, true])
    const refused = page.run(() => window.desktopBridge!.hub.catalog())
    await expect(refused).rejects.toThrow('hub:catalog')
    expect(await page.run(() => globalThis.__SHAREWICK__)).toEqual({
      url: 'http://backend.test',
      anonKey: 'public key',
    })
  })

  test('brings a killed page back', async ({ desktop, expect }) => {
    const shell = desktop.start('--target=sharewick')
    await desktop.page.nextLoad()
    killPages(shell.process.pid)
    expect(await desktop.page.nextLoad()).toBe('/sharewick')
  })

  test('brings a page back that hangs', async ({ desktop, expect }) => {
    desktop.start('--target=sharewick')
    await desktop.page.nextLoad()
    desktop.page.run(() => {
      while (true);
    })
    expect(await desktop.page.nextLoad()).toBe('/sharewick')
  }, 40_000)
})

/** Kills the processes that draw pages, as the system does when memory runs out. */
function killPages(shellPid?: number): void {
  const processes = execFileSync('ps', ['-eo', 'pid=,ppid=,args='], { encoding: 'utf8' })
    .split('\n')
    .map((line) => /^\s*(\d+)\s+(\d+)\s+(.*)$/.exec(line))
    .map((match) => ({ pid: Number(match?.[1]), parent: Number(match?.[2]), args: match?.[3] }))
  const descendants = (pid?: number): typeof processes =>
    processes.filter(({ parent }) => parent === pid).flatMap((p) => [p, ...descendants(p.pid)])
  for (const { pid, args } of descendants(shellPid)) {
    if (args?.includes('--type=renderer')) process.kill(pid, 'SIGKILL')
  }
}
