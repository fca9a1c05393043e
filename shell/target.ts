import { parse } from 'node:path'
import { releaseOrigin } from '#desktop/origins.ts'
import table from './targets.json' with { type: 'json' }

/** One product of the suite, as the table describes it. */
export interface DesktopTarget {
  id: string
  productName: string
  version?: string
  description: string
  tagline?: string
  category?: string
  appId: string
  protocol: string
  initialRoute: string
  userDataName: string
  artifactPrefix: string
  icon: string
  icons?: Record<'win' | 'mac' | 'linux', string>
  installer?: Record<
    'icon' | 'uninstallerIcon' | 'header' | 'headerIcon' | 'sidebar' | 'uninstallerSidebar',
    string
  >
  release?: { defaultChannel?: string; updateBaseUrl?: string; downloadPageUrl?: string }
  window: {
    width: number
    height: number
    minWidth: number
    minHeight: number
    backgroundColor: string
    frame?: boolean
    titleBarStyle?: 'hidden'
    trafficLightPosition?: { x: number; y: number }
  }
}

export interface ResolvedTarget extends DesktopTarget {
  version: string
  release: { defaultChannel: string; updateBaseUrl: string; downloadPageUrl?: string }
}

const targets = table.targets as Record<string, DesktopTarget>

export const getDesktopTargetIds = (): string[] => Object.keys(targets)

export const normalizeForTargetMatch = (value: string): string =>
  value.toLowerCase().replace(/[^a-z0-9]/g, '')

/** The product that the running program is named after, so that an installed build needs no setting. */
export function inferTargetIdFromExecutable(executable = process.execPath): string | undefined {
  const name = normalizeForTargetMatch(parse(executable).name)
  let best = { id: undefined as string | undefined, length: 0 }
  for (const target of Object.values(targets)) {
    for (const text of [target.id, target.productName, target.artifactPrefix]) {
      const candidate = normalizeForTargetMatch(text)
      if (candidate === name) return target.id
      // "OrvaneHub-Portable" holds both "orvane" and "orvanehub": the longer one is meant.
      if (name.includes(candidate) && candidate.length > best.length) {
        best = { id: target.id, length: candidate.length }
      }
    }
  }
  return best.id
}

type Environment = Record<string, string | undefined>

/** The product asked for on the command line or in the environment, if any. */
export function getChosenTargetId(
  commandLine: readonly string[],
  env: Environment,
): string | undefined {
  const argument = commandLine.find((arg) => /^--(?:desktop-)?target=/.test(arg))
  // `npm start --target=hub` hands the option over in a variable.
  const chosen = argument?.split('=')[1] || env.ORVANE_DESKTOP_TARGET || env.npm_config_target
  return chosen?.toLowerCase() || undefined
}

export function getRequestedTargetId(
  commandLine: readonly string[] = process.argv,
  env: Environment = process.env,
): string {
  return getChosenTargetId(commandLine, env) ?? inferTargetIdFromExecutable() ?? table.defaultTarget
}

export function normalizeRoute(route: string): string {
  return route.startsWith('/') ? route : `/${route}`
}

export function resolveDesktopTarget(requested = getRequestedTargetId()): ResolvedTarget {
  const id = requested.toLowerCase()
  const target = Object.hasOwn(targets, id) ? targets[id] : undefined
  if (!target) {
    throw new Error(
      `There is no desktop target "${requested}". Available targets: ${getDesktopTargetIds().join(', ')}.`,
    )
  }
  return {
    ...target,
    version: target.version ?? '0.0.0',
    initialRoute: normalizeRoute(target.initialRoute),
    release: {
      defaultChannel: 'stable',
      updateBaseUrl: `${releaseOrigin}/apps/${target.id}`,
      ...target.release,
    },
  }
}
