/*
 * Describes the simple lists around a project's tasks and gives each its row type or record set.
 * Labels and templates are scoped by workspace, while sprints, milestones, custom fields and
 * automations are scoped by project, so callers must pass the matching kind of id.
 */
import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'

export type WorkstepLabel = Row<'workstep_labels'>
export type WorkstepSprint = Row<'workstep_sprints'>
export type WorkstepMilestone = Row<'workstep_milestones'>
export type WorkstepCustomField = Row<'workstep_custom_fields'>
export type WorkstepAutomation = Row<'workstep_automations'>

export const labelRecords = defineRecords({
  table: 'workstep_labels',
  key: 'workstep-labels',
  scope: 'workspace_id',
  order: [['name', 'asc']],
  isKept: true,
})

export const sprintRecords = defineRecords({
  table: 'workstep_sprints',
  key: 'workstep-sprints',
  scope: 'project_id',
  order: [['created_at', 'desc']],
  isKept: true,
  messages: { added: 'Sprint created', updated: 'Sprint updated', removed: 'Sprint deleted' },
})

/**
 * Ordered by the stored position, lowest first, so a new milestone needs a position above the last
 * one to stand at the end. Sprints, by contrast, come newest first.
 */
export const milestoneRecords = defineRecords({
  table: 'workstep_milestones',
  key: 'workstep-milestones',
  scope: 'project_id',
  order: [['position', 'asc']],
  isKept: true,
  messages: {
    added: 'Milestone created',
    updated: 'Milestone updated',
    removed: 'Milestone deleted',
  },
})

export const fieldRecords = defineRecords({
  table: 'workstep_custom_fields',
  key: 'workstep-custom-fields',
  scope: 'project_id',
  order: [['position', 'asc']],
  isKept: true,
  messages: { removed: 'Custom field deleted' },
})

/**
 * Unlike the four sets above, this one and the templates leave isKept unset.
 */
export const automationRecords = defineRecords({
  table: 'workstep_automations',
  key: 'workstep-automations',
  scope: 'project_id',
  order: [['created_at', 'desc']],
  messages: { removed: 'Automation deleted' },
})

export const templateRecords = defineRecords({
  table: 'workstep_templates',
  key: 'workstep-templates',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
  messages: { removed: 'Template deleted' },
})
