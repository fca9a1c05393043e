import { expect, test } from 'vitest'
import type { HubCatalogApp } from './catalog.ts'
import { selectMacInstaller, selectWindowsInstaller } from './installerSelection.ts'
import {
  exePathFromDisplayIcon,
  installDirsFromRecord,
  matchEntryToApp,
  parseCommandLine,
  parseRegUninstallOutput,
} from './registry.ts'
import { compareVersions, isNewerVersion } from './version.ts'

test.each([
  ['1.2', '1.2.0', 0],
  ['v1.10.0', '1.9.9', 1],
  ['1.2.0', '1.2.0-beta.1', 1],
  ['1.2.0-beta.2', '1.2.0-beta.10', -1],
  ['1.2.0-beta', '1.2.0-beta.1', -1],
  ['1.2.0-alpha', '1.2.0-beta', -1],
  ['1.2.0-1', '1.2.0-alpha', -1],
])('version %s against %s: %i', (a, b, order) => {
  expect(compareVersions(a, b)).toBe(order)
  expect(compareVersions(b, a)).toBe(order === 0 ? 0 : -order)
})

test('nothing is newer than an unknown version', () => {
  expect(isNewerVersion('1.0.0', null)).toBe(false)
  expect(isNewerVersion('1.0.1', '1.0.0')).toBe(true)
})

test('reads the uninstall list as the system prints it', () => {
  const output = [
    'ERROR: a line before the first key    REG_SZ    x',
    'HKEY_CURRENT_USER\\Software\\Uninstall\\{1}',
    '    DisplayName    REG_SZ    Sharewick 1.21.0',
    '    displayversion    REG_SZ    1.21.0',
    '    UninstallString    REG_EXPAND_SZ    "C:\\Sharewick\\Uninstall Sharewick.exe" /currentuser',
    '    EstimatedSize    REG_DWORD    0x1',
    '',
    'HKEY_CURRENT_USER\\Software\\Uninstall\\{2}',
    '    Publisher    REG_SZ    Without a name',
  ].join('\r\n')
  expect(parseRegUninstallOutput(output)).toEqual([
    {
      keyPath: 'HKEY_CURRENT_USER\\Software\\Uninstall\\{1}',
      displayName: 'Sharewick 1.21.0',
      displayVersion: '1.21.0',
      uninstallString: '"C:\\Sharewick\\Uninstall Sharewick.exe" /currentuser',
    },
  ])
})

test.each([
  ['Sharewick', true],
  ['Sharewick 1.21.0', true],
  ['Sharewick v1.21.0', true],
  ['Sharewick (User)', true],
  ['Sharewick Classic', true],
  ['Sharewick Beta', false],
  ['sharewick', false],
])('the entry "%s" belongs to the app: %s', (displayName, belongs) => {
  const app = { productName: 'Sharewick', registryNames: ['Sharewick Classic'] }
  expect(matchEntryToApp({ keyPath: '', displayName }, [app])).toBe(belongs ? app : undefined)
})

test.each([
  ['"C:\\My Apps\\u.exe" /SILENT ""', { executable: 'C:\\My Apps\\u.exe', args: ['/SILENT', ''] }],
  ['C:\\My Apps\\u.exe', { executable: 'C:\\My', args: ['Apps\\u.exe'] }],
  ['"C:\\never closed', undefined],
  ['  ', undefined],
])('the command %s is split', (command, split) => {
  expect(parseCommandLine(command)).toEqual(split)
})

test('finds programs and folders in what was registered', () => {
  expect(exePathFromDisplayIcon('"C:\\A B\\App.exe",0')).toBe('C:\\A B\\App.exe')
  expect(exePathFromDisplayIcon('C:\\A\\icon.ico')).toBeUndefined()
  const record = {
    version: null,
    installLocation: 'C:\\A\\',
    displayIcon: '"C:\\A\\App.exe",-1',
    uninstallString: '"C:\\B\\unins000.exe"',
  }
  expect(installDirsFromRecord(record)).toEqual(['C:\\A', 'C:\\B'])
})

test('chooses the installer that runs on this computer', () => {
  const installer = (arch: string, url: string) => ({ arch, url, sha512: '', size: 1 })
  const app = (...installers: ReturnType<typeof installer>[]): HubCatalogApp => ({
    id: 'a',
    productName: 'A',
    channels: {
      stable: { version: '1', platforms: { win: { installers }, mac: { installers } } },
    },
  })
  const x64 = installer('x64', 'a.DMG')
  const arm = installer('arm64', 'a.zip')
  expect(selectWindowsInstaller(app(x64), 'arm64', 'beta')).toBe(x64)
  expect(selectWindowsInstaller(app(x64), 'ia32')).toBe(x64)
  expect(selectWindowsInstaller(app(arm), 'x64')).toBeUndefined()
  expect(selectMacInstaller(app(arm, x64), 'arm64')).toBe(x64)
})
