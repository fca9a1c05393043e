/**
 * Builds the installers of a product for the system that it runs on:
 * `npm run package -- --target=sharewick`
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { build, type Configuration } from 'electron-builder'
import { type ResolvedTarget, resolveDesktopTarget } from '../shell/target.ts'
import { makerDomain } from '../src/desktop/origins.ts'
import { buildPage } from './buildPage.ts'
import { stageApp } from './stageApp.ts'

const root = join(import.meta.dirname, '..')

export async function packageProduct(
  target: ResolvedTarget,
  settings: Configuration = {},
): Promise<string[]> {
  await buildPage()
  const projectDir = await stageApp(target, join(root, '.cache/package'))
  return build({ projectDir, publish: 'never', config: { ...configuration(target), ...settings } })
}

function configuration(target: ResolvedTarget): Configuration {
  const { id, productName, artifactPrefix, icon, icons, installer, release } = target
  const fromRoot = (path: string | undefined) => path && join(root, path)
  const feed = (folder: string) => ({
    provider: 'generic' as const,
    url: `${release.updateBaseUrl}/${release.defaultChannel}/${folder}`,
  })
  const { version } = JSON.parse(
    readFileSync(join(root, 'node_modules/electron/package.json'), 'utf8'),
  )
  return {
    appId: target.appId,
    productName,
    electronVersion: version,
    artifactName: `${artifactPrefix}-\${version}-\${os}-\${arch}.\${ext}`,
    directories: { output: join(root, 'release', id) },
    // The backend's threads read their code and the database scripts from plain files.
    asar: false,
    npmRebuild: false,
    // Left out by the packager, but part of how the ready-made database is found.
    extraResources: [{ from: 'package-lock.json', to: 'app/package-lock.json' }],
    protocols: { name: productName, schemes: [target.protocol] },
    win: { target: 'nsis', icon: fromRoot(icons?.win ?? icon), publish: feed('win') },
    nsis: {
      oneClick: false,
      allowToChangeInstallationDirectory: true,
      installerIcon: fromRoot(installer?.icon),
      uninstallerIcon: fromRoot(installer?.uninstallerIcon),
      installerHeader: fromRoot(installer?.header),
      installerHeaderIcon: fromRoot(installer?.headerIcon),
      installerSidebar: fromRoot(installer?.sidebar),
      uninstallerSidebar: fromRoot(installer?.uninstallerSidebar),
    },
    mac: {
      // The disk image is for people, the archive for updates.
      target: ['dmg', 'zip'],
      icon: fromRoot(icons?.mac ?? icon),
      category: 'public.app-category.business',
      // Without both, macOS hands recordings nothing but silence.
      entitlements: fromRoot('build-resources/mac/entitlements.plist'),
      extendInfo: {
        NSMicrophoneUsageDescription: `${productName} records meetings when you ask it to.`,
      },
      publish: feed('mac'),
    },
    linux: {
      target: 'AppImage',
      icon: fromRoot(icons?.linux ?? icon),
      category: 'Office',
      executableName: id,
      publish: feed('linux'),
    },
  }
}

if (import.meta.main) {
  if (makerDomain.endsWith('.example')) {
    console.warn('Updates come from a reserved domain: set your own in src/desktop/origins.ts.')
  }
  const files = await packageProduct(resolveDesktopTarget())
  console.log(files.join('\n'))
}
