import { expect, test } from 'vitest'
import { releaseOrigin } from '#desktop/origins.ts'
import {
  getDesktopTargetIds,
  getRequestedTargetId,
  inferTargetIdFromExecutable,
  resolveDesktopTarget,
} from './target.ts'

test.each([
  [['--desktop-target=Fiscora'], { ORVANE_DESKTOP_TARGET: 'hub' }, 'fiscora'],
  [['--target=', '--target=hub'], { ORVANE_DESKTOP_TARGET: 'Sharewick' }, 'sharewick'],
  [['--target=hub=x'], {}, 'hub'],
  [[], { ORVANE_DESKTOP_TARGET: '', npm_config_target: 'fiscora' }, 'fiscora'],
  [[], {}, 'orvane'],
])('arguments %j and environment %j ask for %s', (commandLine, env, id) => {
  expect(getRequestedTargetId(commandLine, env)).toBe(id)
})

test.each([
  ['/opt/Sharewick/sharewick', 'sharewick'],
  ['/opt/Orvane Hub.exe', 'hub'],
  ['/home/me/OrvaneHub-Portable.exe', 'hub'],
  ['/home/me/My Orvane', 'orvane'],
  ['/usr/bin/electron', undefined],
])('the program %s is the product %s', (executable, id) => {
  expect(inferTargetIdFromExecutable(executable)).toBe(id)
})

test('every product updates from the release server', () => {
  for (const id of getDesktopTargetIds()) {
    const { release } = resolveDesktopTarget(id)
    expect(release.updateBaseUrl).toBe(`${releaseOrigin}/apps/${id}`)
    expect(release.defaultChannel).toBe('stable')
  }
})

test('an unknown product is refused with the known ones', () => {
  const message = /"payroll".* Available targets: orvane, fiscora, sharewick, hub\.$/
  expect(() => resolveDesktopTarget('payroll')).toThrow(message)
  expect(() => resolveDesktopTarget('constructor')).toThrow('"constructor"')
})
