export interface LauncherFolder {
  id: string
  name: string
  /** One of `FOLDER_ICONS`. */
  icon: string
  /** One of `FOLDER_COLORS`. */
  color: string
  appIds: string[]
}

export interface LauncherCollection {
  id: string
  name: string
  description: string
  icon: string
  color: string
  appIds: string[]
  isPreset: boolean
  /** Milliseconds; 0 for the built-in ones. */
  createdAt: number
}

/** An id put into a list, or taken out of it. */
export const toggled = (ids: string[], id: string): string[] =>
  ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id]

export const FOLDER_LIMIT = 8
export const COLLECTION_LIMIT = 12

export const COLLECTION_COLORS = [
  'hsl(220, 70%, 55%)',
  'hsl(160, 60%, 45%)',
  'hsl(280, 65%, 55%)',
  'hsl(20, 80%, 55%)',
  'hsl(340, 70%, 55%)',
  'hsl(45, 80%, 50%)',
  'hsl(190, 70%, 45%)',
  'hsl(120, 50%, 45%)',
]

export const FOLDER_COLORS = [...COLLECTION_COLORS.slice(0, 7), 'hsl(0, 0%, 50%)']

export const FOLDER_ICONS = [
  'folder',
  'rocket',
  'zap',
  'target',
  'briefcase',
  'wrench',
  'bar-chart-3',
  'palette',
  'flask-conical',
  'smartphone',
  'globe',
  'shield',
]

export const PRESET_COLLECTIONS: Omit<LauncherCollection, 'id' | 'createdAt'>[] = [
  {
    name: 'Productivity',
    description: 'Documents, sheets, tasks & notes',
    icon: 'zap',
    color: 'hsl(220, 70%, 55%)',
    appIds: ['scrivana', 'gridmere', 'deckora', 'jotwell', 'workstep', 'runnel'],
    isPreset: true,
  },
  {
    name: 'Creative',
    description: 'Design, media & brand tools',
    icon: 'palette',
    color: 'hsl(280, 65%, 55%)',
    appIds: ['slatewell', 'markwell', 'moodra', 'emblaro', 'deckora', 'glyphen'],
    isPreset: true,
  },
  {
    name: 'Communication',
    description: 'Email, meetings & calendar',
    icon: 'message-circle',
    color: 'hsl(160, 60%, 45%)',
    appIds: ['postara', 'meet', 'calendar', 'assistra'],
    isPreset: true,
  },
  {
    name: 'Finance',
    description: 'Accounting, funds & cap tables',
    icon: 'coins',
    color: 'hsl(45, 80%, 50%)',
    appIds: ['fiscora', 'purselo', 'sharewick', 'dealwright'],
    isPreset: true,
  },
]

/** The user's own collections first, then the built-in ones under the ids by which they are chosen. */
export const allCollections = (own: LauncherCollection[]): LauncherCollection[] => [
  ...own,
  ...PRESET_COLLECTIONS.map((preset, i) => ({ ...preset, id: `preset_${i}`, createdAt: 0 })),
]
