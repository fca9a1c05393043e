/*
 * Builds the marketplace catalogue and holds the labels, icons and colours with which it is drawn.
 * Items come from two sources: the suite's apps, converted one by one by ofApp, and a fixed list
 * of things found inside particular apps, kept only if their app is present. marketplaceItems
 * joins both into one list of the same shape. Each item names a kind and a category, and these are
 * keys into the two lookup tables, from which the matching types are derived.
 */
import {
  Blocks,
  Bot,
  Brain,
  Briefcase,
  ChartLine,
  FileText,
  LayoutTemplate,
  type LucideIcon,
  MessageCircle,
  Plug,
  Settings2,
  Smartphone,
  Wrench,
} from 'lucide-react'
import { isBuiltIn } from '#core/apps/addIns.ts'
import { type SuiteApp, suiteApps } from '#core/apps/suiteApps.ts'

/**
 * Both unions are read off the tables below, so a new key there extends the type by itself, and an
 * item with an unknown kind or category does not compile.
 */
export type ItemKind = keyof typeof itemKinds
export type ItemCategory = keyof typeof itemCategories

/**
 * The class names are written out in full because Tailwind generates styles only for names it
 * finds whole in the source. One put together from a hue at run time would get no style.
 */
const tint = {
  indigo: 'bg-indigo-500/10 text-indigo-700 dark:text-indigo-300',
  blue: 'bg-blue-500/10 text-blue-700 dark:text-blue-300',
  emerald: 'bg-emerald-500/10 text-emerald-700 dark:text-emerald-300',
  violet: 'bg-violet-500/10 text-violet-700 dark:text-violet-300',
  pink: 'bg-pink-500/10 text-pink-700 dark:text-pink-300',
  teal: 'bg-teal-500/10 text-teal-700 dark:text-teal-300',
  purple: 'bg-purple-500/10 text-purple-700 dark:text-purple-300',
  green: 'bg-green-500/10 text-green-700 dark:text-green-300',
  orange: 'bg-orange-500/10 text-orange-700 dark:text-orange-300',
  amber: 'bg-amber-500/10 text-amber-700 dark:text-amber-300',
  cyan: 'bg-cyan-500/10 text-cyan-700 dark:text-cyan-300',
  rose: 'bg-rose-500/10 text-rose-700 dark:text-rose-300',
}

interface KindLook {
  label: string
  icon: string
  pluralLabel: string
  actionLabel: string
  installedLabel: string
  color: string
  lineIcon: LucideIcon
}

/**
 * The five texts are told apart by position alone, and all are strings, so two in the wrong order
 * would still compile. For 'model' they give the label 'Model', the plural 'Models', the action
 * 'Deploy' and the installed label 'Deployed', and the hue 'pink' becomes the classes in
 * tint.pink.
 */
const kind = (
  [label, icon, pluralLabel, actionLabel, installedLabel]: [string, string, string, string, string],
  hue: keyof typeof tint,
  lineIcon: LucideIcon,
): KindLook => ({
  label,
  icon,
  pluralLabel,
  actionLabel,
  installedLabel,
  color: tint[hue],
  lineIcon,
})

export const itemKinds = {
  app: kind(['App', '📱', 'Apps', 'Open', 'Installed'], 'indigo', Smartphone),
  'add-in': kind(['Add-in', '🧩', 'Add-ins', 'Install', 'Installed'], 'blue', Blocks),
  template: kind(['Template', '📄', 'Templates', 'Use', 'Added'], 'emerald', LayoutTemplate),
  integration: kind(['Integration', '🔌', 'Integrations', 'Connect', 'Connected'], 'violet', Plug),
  model: kind(['Model', '🧠', 'Models', 'Deploy', 'Deployed'], 'pink', Brain),
  agent: kind(['Agent', '🤖', 'Agents', 'Activate', 'Active'], 'teal', Bot),
}

interface CategoryLook {
  label: string
  icon: string
  color: string
  lineIcon: LucideIcon
}

/**
 * Checked with satisfies and not annotated as a Record, because an annotation would widen the keys
 * to string and ItemCategory would then accept any text.
 */
export const itemCategories = {
  productivity: { label: 'Productivity', icon: '⚡', color: tint.blue, lineIcon: Briefcase },
  'ai-tools': { label: 'AI Tools', icon: '🤖', color: tint.purple, lineIcon: Bot },
  communication: { label: 'Communication', icon: '💬', color: tint.green, lineIcon: MessageCircle },
  utilities: { label: 'Utilities', icon: '🔧', color: tint.orange, lineIcon: Wrench },
  automation: { label: 'Automation', icon: '⚙️', color: tint.amber, lineIcon: Settings2 },
  data: { label: 'Data', icon: '📈', color: tint.cyan, lineIcon: ChartLine },
  documents: { label: 'Documents', icon: '📄', color: tint.rose, lineIcon: FileText },
  models: { label: 'Models', icon: '🧠', color: tint.pink, lineIcon: Brain },
  agents: { label: 'Agents', icon: '🤖', color: tint.teal, lineIcon: Bot },
} satisfies Record<string, CategoryLook>

/**
 * The order of the ids is the order of the tabs, and it differs from that of the table. A misspelt
 * id fails to compile, but a category missing from this list goes unnoticed and simply has no tab.
 */
export const categoryTabs: { id: ItemCategory | 'all'; label: string }[] = [
  { id: 'all', label: 'All' },
  ...(
    [
      'productivity',
      'ai-tools',
      'automation',
      'data',
      'documents',
      'communication',
      'utilities',
      'models',
      'agents',
    ] as const
  ).map((id) => ({ id, label: itemCategories[id].label })),
]

export interface MarketplaceItem {
  id: string
  name: string
  description: string
  type: ItemKind
  category: ItemCategory
  screenshots?: string[]
  isBuiltIn: boolean
  /** Where it opens, or where it is connected, used or switched on. */
  appRoute?: string
}

/** Apps that add something to others. */
const addIns = ['proselo', 'cubera', 'choosel', 'glyphen', 'huewell', 'emblaro', 'retrivo']

/**
 * Keys are the category names that suite apps carry, matched exactly, capitals included. The
 * undefined in the type makes callers provide for a name that is not listed.
 */
const categoryOf: Record<string, ItemCategory | undefined> = {
  Documents: 'documents',
  Data: 'data',
  Finance: 'data',
  Equity: 'data',
  Marketing: 'communication',
  Sales: 'productivity',
  Settings: 'utilities',
  Automation: 'automation',
}

/**
 * The app 'runnel' is placed under 'automation' whatever its own category says; others go through
 * categoryOf, with 'productivity' for unlisted names. An app 'cubera' in the category 'Finance',
 * for example, would become an 'add-in' under 'data'.
 */
const ofApp = ({ id, title, description, route, category }: SuiteApp): MarketplaceItem => ({
  id,
  name: title,
  description,
  type: addIns.includes(id) ? 'add-in' : 'app',
  category: id === 'runnel' ? 'automation' : (categoryOf[category] ?? 'productivity'),
  isBuiltIn: isBuiltIn(id),
  appRoute: route,
})

/** What the apps offer inside, each under the app that has it. */
const inside: (Omit<MarketplaceItem, 'isBuiltIn'> & { app: string })[] = [
  {
    app: 'gridmere',
    id: 'gridmere-templates',
    name: 'Workbook templates',
    description: 'Ready tables for budgets, plans and lists.',
    type: 'template',
    category: 'data',
    appRoute: '/gridmere',
  },
  {
    app: 'heraldo',
    id: 'heraldo-templates',
    name: 'Newsletter templates',
    description: 'Letters to start from, in your own colours.',
    type: 'template',
    category: 'communication',
    appRoute: '/heraldo/templates',
  },
  {
    app: 'inkseal',
    id: 'inkseal-templates',
    name: 'Agreement templates',
    description: 'Agreements with their signing fields in place.',
    type: 'template',
    category: 'documents',
    appRoute: '/inkseal/templates',
  },
  {
    app: 'inkseal',
    id: 'inkseal-webhooks',
    name: 'Signing webhooks',
    description: 'Tells other systems when something is signed.',
    type: 'integration',
    category: 'automation',
    appRoute: '/inkseal/webhooks',
  },
  {
    app: 'inkseal',
    id: 'inkseal-integrations',
    name: 'Signing integrations',
    description: 'Brings agreements from and to the tools you use beside.',
    type: 'integration',
    category: 'documents',
    appRoute: '/inkseal/integrations',
  },
  {
    app: 'fiscora',
    id: 'fiscora-bank-feeds',
    name: 'Bank feeds',
    description: 'Brings the movements of your accounts into the books.',
    type: 'integration',
    category: 'data',
    appRoute: '/fiscora/bank-accounts/feeds',
  },
  {
    app: 'jotwell',
    id: 'jotwell-assistant',
    name: 'Notes assistant',
    description: 'Answers from your pages, writes and rearranges them.',
    type: 'agent',
    category: 'agents',
    appRoute: '/jotwell',
  },
  {
    app: 'wardel',
    id: 'ai-models',
    name: 'AI models',
    description: 'An administrator connects a service and chooses a model for each app.',
    type: 'model',
    category: 'models',
    appRoute: '/wardel/ai/models',
  },
]

/** Everything there is, from the apps that this installation has. */
export function marketplaceItems(): MarketplaceItem[] {
  // The full app list is kept because it is used twice. Apps on the 'superadmin' tab are left out
  // as items themselves, yet still count as present when their inner entries are looked up.
  const apps = suiteApps()
  // Apps come first, then the inner entries. The app key only serves the filter and is removed,
  // and isBuiltIn is always true for these entries. If 'inkseal' were the sole app, and not on the
  // 'superadmin' tab, the result would have four items: the app and its three entries. Ids of both
  // sources share one list, so they must not collide.
  return [
    ...apps.filter(({ launcherTab }) => launcherTab !== 'superadmin').map(ofApp),
    ...inside
      .filter(({ app }) => apps.some(({ id }) => id === app))
      .map(({ app: _, ...item }) => ({ ...item, isBuiltIn: true })),
  ]
}
