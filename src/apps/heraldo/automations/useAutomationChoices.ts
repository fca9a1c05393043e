/*
 * Gathers what a workspace's automations can refer to and turns it into value and label pairs for
 * pickers. Forms, audiences, segments and events come from their record lists, tags from a
 * database function; one memo joins the five into a single object.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { forms } from '../forms/forms.ts'
import { customEvents } from '../programs/events.ts'
import { audiences, segments } from '../records/audiences.ts'

interface Choice {
  value: string
  label: string
}

export interface AutomationChoices {
  form: readonly Choice[]
  audience: readonly Choice[]
  tag: readonly Choice[]
  event: readonly Choice[]
  segment: readonly Choice[]
}

/**
 * Without a workspace the query is disabled, so the empty fallback id in read is there for the
 * type.
 */
const tagsOf = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['heraldo-tags', workspaceId ?? null],
    tables: ['heraldo_subscribers'],
    enabled: Boolean(workspaceId),
    read: () => callDatabase('heraldo_tags', { p_workspace_id: workspaceId ?? '' }),
  })

const named = (rows: readonly { id: string; name: string }[]): Choice[] =>
  rows.map(({ id, name }) => ({ value: id, label: name }))

/** Everything that the steps and triggers of a workspace's automations can name. */
export function useAutomationChoices(workspaceId: string | undefined): AutomationChoices {
  const form = forms.useList(workspaceId).rows
  const audience = audiences.useList(workspaceId).rows
  const segment = segments.useList(workspaceId).rows
  const event = customEvents.useList(workspaceId).rows
  const { data: tags } = useQuery(tagsOf(workspaceId))
  // The object stays the same between renders until one of the five lists changes. Events are
  // chosen by key and tags by name, the others by id, so a stored value must be looked up
  // accordingly.
  return useMemo(
    () => ({
      form: named(form),
      audience: named(audience),
      segment: named(segment),
      event: event.map(({ key, name }) => ({ value: key, label: name })),
      tag: (tags ?? []).map(({ name }) => ({ value: name, label: name })),
    }),
    [form, audience, segment, event, tags],
  )
}
