import { isObject } from '../read.ts'
import { type CrmSettings, usualSettings } from './dealSettings.ts'

const entry = { id: '', name: '' }

/** What every entry of a list has. */
const entries: Record<string, unknown> = {
  winReasons: '',
  lossReasons: '',
  goals: { id: '', type: '', period: '', target: 0 },
  emailTemplates: { ...entry, subject: '', body: '' },
  // The database holds rules to the same: one that acts is seen.
  automations: { ...entry, enabled: true, trigger: '', conditions: [{}], actions: [{}] },
  smartReminders: { enabled: true, type: '' },
  followUpSequences: { ...entry, steps: [{ subject: '', body: '', delayDays: 0 }] },
  customTemplates: { ...entry, title: '', value: 0, labels: [''] },
  playbooks: { id: '', stageId: '', checklist: [''], tips: [''], exitCriteria: [''] },
}

/** Whether a value has all that a sample of its kind has. */
function isLike(value: unknown, sample: unknown): boolean {
  if (Array.isArray(sample)) {
    return Array.isArray(value) && value.every((each) => isLike(each, sample[0]))
  }
  if (isObject(sample)) {
    return isObject(value) && Object.entries(sample).every(([key, own]) => isLike(value[key], own))
  }
  return typeof value === typeof sample
}

const canRead: Record<string, (value: unknown) => boolean> = {
  // As the database reads it.
  currency: (value) => /^[A-Z]{3}$/.test(String(value)),
}

/**
 * The settings that are known here, over the usual ones. Programs write them, too: what can't be read is left out,
 * or one such entry would take the whole screen from everybody. The others stay as they are stored, by which the
 * database knows them.
 */
export function readDealSettings(rows: readonly { key: string; value: unknown }[]): CrmSettings {
  const known = rows.flatMap(({ key, value }) => {
    if (!Object.hasOwn(usualSettings, key)) return []
    if (key in entries) {
      return Array.isArray(value) ? [[key, value.filter((each) => isLike(each, entries[key]))]] : []
    }
    const usual = usualSettings[key as keyof CrmSettings]
    return isLike(value, usual) && (canRead[key]?.(value) ?? true) ? [[key, value]] : []
  })
  return { ...usualSettings, ...Object.fromEntries(known) }
}
