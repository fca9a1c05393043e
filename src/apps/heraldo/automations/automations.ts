/*
 * Reads and writes automations, their templates and the mails that their steps send. Reads are
 * query definitions or hooks that name the tables they rest on, and writes go through write with
 * the tables they change, so both lists must stay true to what the code touches. Edits are merged
 * with the row as it now stands instead of replacing it. Copying an automation and deploying a
 * template share one path, which gives the new steps their own mails before the automation that
 * refers to them is inserted.
 */
import { useQuery } from '@tanstack/react-query'
import { type Row, type RowChange, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase, callFunction } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { toast } from '#core/ui/toast.tsx'
import type { Json } from '#lib/database.generated.ts'
import { askedOf, readNodes } from '#lib/marketing/automationSteps.ts'
import { mergeBlocks } from '#lib/marketing/mergeBlocks.ts'
import { readNumber, readObject, readText } from '#lib/read.ts'
import { saveOver } from '../records/saveOver.ts'
import type { AutomationTemplate } from './templateStats.ts'

export type Automation = Row<'heraldo_automations'>

/**
 * Newest first matters beyond display: automationPerformance settles ties between equal rates by
 * this order.
 */
export const automations = defineRecords({
  table: 'heraldo_automations',
  key: 'heraldo-automations',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
  messages: { added: 'Automation created', removed: 'Automation deleted' },
  alsoChanges: ['heraldo_automation_contacts'],
})

export const storedTemplates = defineRecords({
  table: 'heraldo_automation_templates',
  key: 'heraldo-automation-templates',
  scope: 'workspace_id',
  order: [['use_count', 'desc']],
  messages: { added: 'Template saved', removed: 'Template deleted' },
})

/**
 * A series is marked by the category inside trigger_config and not by a column of its own.
 */
export const isDrip = ({ trigger_config }: Pick<Automation, 'trigger_config'>) =>
  readObject(trigger_config).category === 'drip'

/** The automation that sends a mail, or null. */
export const senderOf = (mail: { id: string; workspace_id: string; is_automatic: boolean }) =>
  tableQuery({
    key: ['heraldo-automations', 'sender', mail.id],
    tables: ['heraldo_automations'],
    enabled: mail.is_automatic,
    // Mails hold no reference to their automation, so the steps are searched as text for the
    // mail's id. That finds the id wherever a step keeps it, under data or config. The search
    // covers at most 1000 automations of the workspace, and the first match is returned.
    read: async () => {
      const rows = supabase.from('heraldo_automations').select('id, name, nodes')
      const found = dataOf(await rows.eq('workspace_id', mail.workspace_id).limit(1000)) ?? []
      return found.find(({ nodes }) => JSON.stringify(nodes).includes(mail.id)) ?? null
    },
  })

/** The totals that the database keeps. */
export const totalsOf = ({ stats }: Pick<Automation, 'stats'>) => {
  // A total that is missing reads as 0 here, whereas automationPerformance falls back on the
  // counted readers.
  const held = readObject(stats)
  return {
    entries: readNumber(held.total_entries, 0),
    active: readNumber(held.active_contacts, 0),
    completed: readNumber(held.completed, 0),
    rate: readNumber(held.conversion_rate, 0),
  }
}

/** What keeps an automation from running, by step. */
export const gapsOf = ({ id, updated_at }: Automation) =>
  tableQuery({
    key: ['heraldo-automation-gaps', id, updated_at],
    tables: [
      'heraldo_automations',
      'heraldo_campaigns',
      'heraldo_settings',
      'heraldo_segments',
      'heraldo_audiences',
      'heraldo_forms',
    ],
    // The key includes updated_at, so an automation with a new updated_at is checked afresh
    // instead of showing the answer for its former state. The tables listed are more than the
    // automation's own, since a gap may lie in what a step refers to.
    read: () => callDatabase('heraldo_check_automation', { p_id: id }),
    staleTime: 0,
  })

/** How many readers stand at each step. */
export const useStepCounts = (id: string) =>
  useQuery({
    ...tableQuery({
      key: ['heraldo-step-counts', id],
      tables: ['heraldo_automation_contacts'],
      // Asked again every 15 seconds as well, so that counts move on while the view stays open.
      read: () => callDatabase('heraldo_step_counts', { p_automation_id: id }),
    }),
    refetchInterval: 15_000,
  })

/** The mails that a workspace's automations send. */
export const useStepMails = (workspaceId: string | undefined) =>
  useQuery(
    tableQuery({
      key: ['heraldo-step-mails', workspaceId ?? null],
      tables: ['heraldo_campaigns'],
      enabled: Boolean(workspaceId),
      read: async () =>
        dataOf(
          await supabase
            .from('heraldo_campaigns')
            .select('id, name, subject')
            .match({ workspace_id: workspaceId ?? '', is_automatic: true })
            .limit(1000),
        ) ?? [],
    }),
  )

/**
 * Shared by the writes that can alter both an automation and the readers on their way through it.
 */
const changed = ['heraldo_automations', 'heraldo_automation_contacts'] as const

/** Begins the mail of a step, to be written where campaigns are. */
export const addStepMail = (workspace_id: string, name: string, subject: string) =>
  write({
    // Returns the new mail's id, which the caller needs to tie the mail to its step. The mark
    // is_automatic is what useStepMails selects by and what lets senderOf run.
    run: async () => {
      const row = { workspace_id, name, subject, is_automatic: true }
      const added = supabase.from('heraldo_campaigns').insert(row).select('id').single()
      return (dataOf(await added) as { id: string }).id
    },
    changes: ['heraldo_campaigns'],
  })

export const saveAutomation = (
  id: string,
  values: RowChange<'heraldo_automations'>,
  success?: string,
) =>
  write({
    // Writes the given values as they are, without a merge; saveEdits is the one for an editor
    // that has been open for a while. Asking for a single row makes an id that matches nothing an
    // error instead of a silent success.
    run: async () => {
      const rows = supabase.from('heraldo_automations').update(values).eq('id', id)
      return dataOf(await rows.select().single()) as Automation
    },
    changes: changed,
    success,
  })

/** What somebody edits of an automation. */
export const valuesOf = (automation: Automation) => ({
  name: automation.name,
  trigger_type: automation.trigger_type,
  trigger_config: readObject(automation.trigger_config),
  nodes: readNodes(automation.nodes),
})
/**
 * Derived from valuesOf, so a field added there becomes part of what saveEdits compares and
 * merges.
 */
type Values = ReturnType<typeof valuesOf>

/** Saves what somebody edited, together with what colleagues changed meanwhile at other steps. */
export const saveEdits = (
  id: string,
  opened: Values,
  edits: Partial<Values> & { status?: string },
  success?: string,
) =>
  write({
    // The callback gets the row as stored and a merge function, and returns the values to write.
    run: () =>
      saveOver('heraldo_automations', id, (row, merge) => {
        // Three versions meet here: what the editor opened, what it changed, and what is stored
        // now. The steps are split off from each, since they are merged block by block and the
        // other fields as one object.
        const { nodes: theirs, ...now } = valuesOf(row)
        const { nodes: before, ...head } = opened
        const { nodes, status, ...own } = edits
        // Unedited fields are filled in from the opened version, so the merge sees them as
        // untouched. If the name was 'A' on opening and is 'B' by now, an edit of the trigger
        // alone still passes 'A' as its own, equal to the opened one. Steps are written only if
        // they were edited, and a status is set without any merge.
        return {
          ...(merge(head, { ...head, ...own }, now) as object),
          ...(nodes && { nodes: mergeBlocks(before, nodes, theirs, merge).blocks as never }),
          ...(status && { status }),
        }
      }),
    changes: changed,
    success,
  })

export const enrollAudience = (automation_id: string, audience_id: string) =>
  write({
    run: () =>
      callFunction('heraldo-automation-execute', {
        automation_id,
        action: 'enroll_audience',
        audience_id,
      }),
    changes: changed,
    // The number comes from the function's answer, so it tells how many were enrolled and not how
    // many the audience holds.
    success: ({ enrolled }) => `Enrolled ${enrolled} contacts`,
  })

/** Takes on whoever is due. Nothing is said where nobody was. */
export async function processContacts(automation_id: string) {
  // No success message is given to write, because whether to speak depends on the counts it
  // returns.
  const { processed, completed } = await write({
    run: () => callFunction('heraldo-automation-execute', { automation_id, action: 'process' }),
    changes: changed,
  })
  if (processed) toast.success(`Processed ${processed} contacts (${completed} completed)`)
}

/** Gives the steps of a copy mails of their own, so that writing one doesn't change the other. */
async function withOwnMails(workspace_id: string, steps: unknown): Promise<Json> {
  const nodes = readNodes(steps)
  // Steps without a mail yield an empty list, which flatMap drops. Of a mail, a wait and a mail,
  // two ids remain.
  const ids = nodes.flatMap((node) => readText(askedOf(node).campaign_id, '') || [])
  // With no mail to copy, the steps go back just as they came, and no query is made.
  if (ids.length === 0) return steps as Json
  const mails = supabase.from('heraldo_campaigns')
  const texts = mails.select('id, name, subject, preheader, content, tags').in('id', ids)
  const written = dataOf(await texts) ?? []
  // The new ids are made here and not by the database, so each old id is paired with its copy
  // before anything is inserted. A mail that two steps share is read once, so both steps of the
  // copy share one new mail.
  const copies = written.map(({ id, ...text }) => ({ of: id, id: crypto.randomUUID(), text }))
  const rows = copies.map(({ id, text }) => ({ ...text, id, workspace_id, is_automatic: true }))
  // Skipped if none of the mails was found, as there is nothing to insert then.
  if (rows.length > 0) dataOf(await mails.insert(rows))
  return nodes.map((node) => {
    const asked = askedOf(node)
    if (!asked.campaign_id) return node
    // Undefined if the mail was not among those read. JSON leaves such a key out, so the step
    // arrives without a mail instead of pointing at the old one.
    const campaign_id = copies.find(({ of }) => of === asked.campaign_id)?.id
    // The settings go back under the key that the step already uses, data or config, and the node
    // itself is copied, not altered.
    return { ...node, [node.data ? 'data' : 'config']: { ...asked, campaign_id } }
  }) as unknown as Json
}

export const duplicateAutomation = (automation: Automation) =>
  write({
    run: async () => {
      // Status and totals are not taken over, so the copy does not inherit that the original is
      // active or how its readers did.
      const { workspace_id, name, description, trigger_type, trigger_config, nodes } = automation
      const row = {
        workspace_id,
        name: `${name} (Copy)`,
        description,
        trigger_type,
        trigger_config,
        nodes: await withOwnMails(workspace_id, nodes),
      }
      // Inserted after the mails, so the steps refer to mails that already exist.
      dataOf(await supabase.from('heraldo_automations').insert(row))
    },
    changes: ['heraldo_automations', 'heraldo_campaigns'],
    success: 'Automation copied',
  })

/** Makes a draft of a template. What the app brings along counts no uses. */
export const deployTemplate = (workspace_id: string, template: AutomationTemplate) =>
  write({
    run: async () => {
      const { id, name, description, trigger_type, trigger_config, steps } = template
      const row = {
        workspace_id,
        name: `${name} (from template)`,
        description,
        trigger_type,
        trigger_config: trigger_config as never,
        nodes: await withOwnMails(workspace_id, steps),
      }
      const added = supabase.from('heraldo_automations').insert(row).select().single()
      const automation = dataOf(await added) as Automation
      // Templates that come with the app live in code and have no row to count in, and the prefix
      // of their id is what tells them apart. A use is counted after the automation has been
      // inserted.
      if (!id.startsWith('builtin-')) {
        await callDatabase('heraldo_use_automation_template', { p_id: id })
      }
      return automation
    },
    changes: ['heraldo_automations', 'heraldo_automation_templates', 'heraldo_campaigns'],
    success: 'Draft created',
  })
