import { globSync, readFileSync } from 'node:fs'
import { readFile, utimes } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { openDesktop } from './testGround/desktop.ts'
import { canOpenDesktop } from './testGround/display.ts'

/** One product, used like on any working day; each test goes on where the one before it left off. */
describe.runIf(canOpenDesktop)('a product in its window', { timeout: 90_000 }, () => {
  let desktop: Awaited<ReturnType<typeof openDesktop>>
  let running: ReturnType<typeof desktop.start>
  beforeAll(async () => {
    desktop = await openDesktop()
  })
  afterAll(() => desktop.close())

  const isMaximized = () => desktop.page.run(() => window.desktopBridge!.isMaximized())
  const start = (...args: string[]) => desktop.start('--target=sharewick', ...args)

  test('follows the link that started it, and tells the page where its backend is', async () => {
    running = start('sharewick://desktop/reset-password?code=1#now')
    expect(await desktop.page.nextLoad()).toBe('/reset-password?code=1#now')
    expect(await desktop.page.run(() => globalThis.__SHAREWICK__)).toEqual({
      url: 'http://backend.test',
      anonKey: 'public key',
      target: 'sharewick',
      hasFrame: true,
    })
  })

  test('opens maximized, and tells the page of every change', async () => {
    await expect.poll(isMaximized).toBe(true)
    const heard = await desktop.page.run(async () => {
      const bridge = window.desktopBridge!
      const changes: unknown[] = []
      const withdraw = bridge.onMaximizedChange(() => changes.push('withdrawn'))
      bridge.onMaximizedChange((change) => changes.push(change))
      withdraw()
      await bridge.maximize()
      await bridge.maximize()
      return changes
    })
    expect(heard).toEqual([false, true])
  })

  test('refuses what only other products offer', async () => {
    const refused = desktop.page.run(() => window.desktopBridge!.hub.catalog())
    await expect(refused).rejects.toThrow('hub:catalog')
  })

  test('lets the page notify its user, but not ask where they are', async () => {
    const states = await desktop.page.run(() =>
      Promise.all(
        (['notifications', 'geolocation'] as const).map(
          async (name) => (await navigator.permissions.query({ name })).state,
        ),
      ),
    )
    expect(states).toEqual(['granted', 'denied'])
  })

  test('hands links to the outside to the system, and only safe ones', async () => {
    const follow = (href: string, target = '') =>
      desktop.page.run((link) => Object.assign(document.createElement('a'), link).click(), {
        href,
        target,
      })
    await follow('file:///etc/passwd', '_blank')
    await follow('https://example.com/new-window', '_blank')
    await follow('https://example.com/same-window')
    await expect
      .poll(desktop.openedLinks)
      .toEqual(['https://example.com/new-window', 'https://example.com/same-window'])

    const printed = await desktop.page.run(() => {
      const paper = window.open('about:blank')
      paper?.document.write('<p>A certificate</p>')
      const text = paper?.document.body.textContent
      paper?.close()
      return text
    })
    expect(printed).toBe('A certificate')

    await follow('/sharewick/learn', '_blank')
    expect(await desktop.page.nextLoad()).toBe('/sharewick/learn')
  })

  test('takes over the link of a second start, which then ends', async () => {
    const second = start('sharewick://captable/grants')
    expect(await second.exit).toBe(0)
    expect(await desktop.page.nextLoad()).toBe('/captable/grants')
  })

  test('brings a killed page back', async () => {
    killPages(running.process.pid)
    expect(await desktop.page.nextLoad()).toBe('/captable/grants')
  })

  test('brings a page back that hangs', async () => {
    desktop.page.run(() => {
      while (true);
    })
    expect(await desktop.page.nextLoad()).toBe('/captable/grants')
  })

  test('is found where it was left', async () => {
    const { home, page } = desktop
    const file = join(home, '.config/Sharewick/window-state.json')
    const stored = async () => JSON.parse(await readFile(file, 'utf8'))
    const leave = async () => {
      page.run(() => window.desktopBridge!.forceClose())
      expect(await running.exit).toBe(0)
    }
    await page.run(() => window.desktopBridge!.maximize())
    expect(await page.run(() => [outerWidth, outerHeight])).toEqual([1360, 880])
    await page.run(() => {
      window.resizeTo(1100, 700)
      window.moveTo(120, 90)
    })
    const place = { x: 120, y: 90, width: 1100, height: 700 }
    await expect.poll(stored).toEqual({ isMaximized: false, ...place })
    await leave()

    running = start()
    await page.nextLoad()
    const placeNow = () => page.run(() => [screenX, screenY, outerWidth, outerHeight])
    await expect.poll(placeNow).toEqual(Object.values(place))
    await page.run(() => window.desktopBridge!.maximize())
    await leave()
    expect(await stored()).toEqual({ isMaximized: true, width: 1100, height: 700 })
  })

  test('offers to restart when it is started again after an update of its sources', async () => {
    const { home, page } = desktop
    running = start()
    await page.nextLoad()
    const news = page.run(
      () => new Promise((done) => window.desktopBridge!.updater.onEvent(({ type }) => done(type))),
    )
    await utimes(join(home, 'app/dist/index.html'), new Date(), new Date())
    expect(await start().exit).toBe(0)
    expect(await news).toBe('update-downloaded')
    page.run(() => window.desktopBridge!.updater.quitAndInstall())
    expect(await running.exit).toBe(0)
    await page.nextLoad()
    page.run(() => window.desktopBridge!.forceClose())
  })
})

/** Kills the processes that draw pages, as the system does when memory runs out. */
function killPages(shellPid?: number): void {
  const processes = globSync('/proc/[0-9]*/stat').flatMap((file) => {
    try {
      const [, pid, parent] = /^(\d+) \(.*\) \w (\d+)/s.exec(readFileSync(file, 'utf8')) ?? []
      const command = readFileSync(join(dirname(file), 'cmdline'), 'utf8')
      return { pid: Number(pid), parent: Number(parent), command }
    } catch {
      // It has ended meanwhile.
      return []
    }
  })
  const descendants = (pid?: number): typeof processes =>
    processes.filter(({ parent }) => parent === pid).flatMap((p) => [p, ...descendants(p.pid)])
  for (const { pid, command } of descendants(shellPid)) {
    if (command.includes('--type=renderer')) process.kill(pid, 'SIGKILL')
  }
}
