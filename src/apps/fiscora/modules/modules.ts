export const maturities = {
  complete: {
    label: 'Ready',
    description: 'Production-ready. Has end-to-end tests and polished UX. Visible by default.',
  },
  beta: {
    label: 'Beta',
    description: 'Works end-to-end with minor polish pending. Enable to use.',
  },
  alpha: {
    label: 'Alpha',
    description: 'Partial flows — expect rough edges. Recommended for testing only.',
  },
  stub: { label: 'Stub', description: 'Placeholder UI only. Not wired to data yet.' },
  broken: { label: 'Broken', description: 'Known failing. Kept hidden by default.' },
  hidden: { label: 'Hidden', description: 'Intentionally hidden from non-developers.' },
}
export type Maturity = keyof typeof maturities

export const tiers = {
  core: 'Core',
  standard: 'Standard',
  advanced: 'Advanced',
  experimental: 'Experimental',
}
export type Tier = keyof typeof tiers

/** What a section says of itself as a module; without a word it is ready and of the standard tier. */
export interface ModuleTraits {
  maturity?: Maturity
  tier?: Tier
  /** The keys of the sections that it can't do without. */
  needs?: readonly string[]
}

export interface FinanceModule {
  id: string
  label: string
  /** The heading under which the sidebar has it. */
  group: string
  maturity: Maturity
  tier: Tier
  needs: readonly string[]
}

export interface ModuleSwitches {
  enabled: Partial<Record<string, boolean>>
  developerMode: boolean
}

export const noSwitches: ModuleSwitches = { enabled: {}, developerMode: false }

/** Whether a module shows: by the user's own switch, else when it is ready. */
export function isModuleVisible(
  { id, maturity }: Pick<FinanceModule, 'id' | 'maturity'>,
  { enabled, developerMode }: ModuleSwitches,
): boolean {
  if (maturity === 'hidden' && !developerMode) return false
  return enabled[id] ?? maturity === 'complete'
}

/** The switches that turning a module on takes: its own, and those of what it needs and isn't on. */
export function switchesFor(
  id: string,
  modules: readonly FinanceModule[],
  switches: ModuleSwitches,
): Record<string, boolean> {
  const on: Record<string, boolean> = { [id]: true }
  const add = (needed: string) => {
    const module = modules.find((candidate) => candidate.id === needed)
    if (!module || on[needed]) return
    if (!isModuleVisible(module, switches)) on[needed] = true
    module.needs.forEach(add)
  }
  modules.find((module) => module.id === id)?.needs.forEach(add)
  return on
}

const filters: Partial<Record<string, readonly Maturity[]>> = {
  ready: ['complete'],
  beta: ['beta'],
  alpha: ['alpha'],
  hidden: ['hidden', 'stub', 'broken'],
}

/** The modules under one of the panel's tabs; an unknown one shows all. */
export const filterModules = (
  modules: readonly FinanceModule[],
  filter: string,
): readonly FinanceModule[] => {
  const shown = filters[filter]
  return shown ? modules.filter(({ maturity }) => shown.includes(maturity)) : modules
}
