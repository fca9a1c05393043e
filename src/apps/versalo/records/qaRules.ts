/*
 * Brings together the quality rules of a workspace: the patterns it wrote itself, as records, and
 * the built-in ones from two catalogues. For the latter only the workspace's choices are stored,
 * each under its group and id, and they are laid over the catalogue on reading.
 */
import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'
import { workspaceSettings } from '#core/frame/settings/workspaceSettings.ts'
import { readObject } from '#lib/read.ts'
import { defaultQaProfileRules, type ProfileRule } from '../qa/profileRules.ts'
import { type QaRule, qaRuleCatalogue, type Severity } from '../qa/qaRules.ts'

export type StoredRule = Row<'versalo_qa_rules'>

/** Rules that the workspace wrote itself. */
export const patternRules = defineRecords({
  table: 'versalo_qa_rules',
  key: 'versalo-qa-rules',
  scope: 'workspace_id',
  order: [['created_at', 'asc']],
  messages: { added: 'Rule added', updated: 'Rule saved', removed: 'Rule deleted' },
})

const settings = workspaceSettings({ table: 'versalo_settings' })

/**
 * Both are optional because a missing field leaves the catalogue's value standing when the choice
 * is spread over the rule.
 */
interface Choice {
  enabled?: boolean
  severity?: Severity
}

/** The usual rules as the workspace has them. */
export function useQaRules(workspaceId: string | undefined) {
  const { query, getSetting, setSetting } = settings.useSettings(workspaceId)
  const choiceOf = (group: string, id: string) => readObject(getSetting(`${group}.${id}`)) as Choice
  // Starts from the stored choice, so that switching a rule off with `{ enabled: false }` keeps a
  // severity chosen earlier.
  const choose = (group: 'rule' | 'profile', id: string, choice: Choice) =>
    setSetting(`${group}.${id}`, { ...choiceOf(group, id), ...choice })
  // The order counts: the default severity comes first and a stored one replaces it. The arrays
  // are new on each render, so compare them by content.
  const rules = qaRuleCatalogue.map((rule): QaRule & { severity: Severity } => ({
    ...rule,
    severity: rule.defaultSeverity,
    ...choiceOf('rule', rule.id),
  }))
  const profile = defaultQaProfileRules().map(
    (rule): ProfileRule => ({
      ...rule,
      // What the catalogue checks already is off until somebody wants it.
      enabled: false,
      ...choiceOf('profile', rule.id),
    }),
  )
  return { query, rules, profile, choose }
}
