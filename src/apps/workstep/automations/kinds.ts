/**
 * Holds the triggers and actions to choose from, the shape of a rule, ready-made rules and the
 * check for what an action still lacks. The value of a kind is what a rule keeps as trigger_type
 * or action_type, and it decides which keys belong in the config; label and icon are only shown.
 * Those values are plain strings with no type that ties the lists, the recipes and missingIn
 * together, so a renamed or added one has to be followed up in each by hand.
 */
interface Kind {
  value: string
  label: string
  icon: string
}

export const triggerKinds: readonly Kind[] = [
  { value: 'task_created', label: 'Task created', icon: '➕' },
  { value: 'task_completed', label: 'Task completed', icon: '✅' },
  { value: 'status_changed', label: 'Status changed', icon: '🔄' },
  { value: 'priority_changed', label: 'Priority changed', icon: '🚩' },
  { value: 'assignee_changed', label: 'Assignee changed', icon: '👤' },
  { value: 'due_date_approaching', label: 'Due date approaching', icon: '⏰' },
  { value: 'task_moved_to_section', label: 'Task moved to section', icon: '📂' },
  { value: 'comment_added', label: 'Comment added', icon: '💬' },
]

export const actionKinds: readonly Kind[] = [
  { value: 'set_status', label: 'Set status', icon: '📋' },
  { value: 'set_priority', label: 'Set priority', icon: '🚩' },
  { value: 'set_assignee', label: 'Set assignee', icon: '👤' },
  { value: 'move_to_section', label: 'Move to section', icon: '📂' },
  { value: 'add_label', label: 'Add label', icon: '🏷️' },
  { value: 'add_comment', label: 'Add comment', icon: '💬' },
  { value: 'mark_complete', label: 'Mark complete', icon: '✅' },
  { value: 'set_due_date', label: 'Set due date', icon: '📅' },
]

/**
 * Which keys it holds depends on the type beside it, so values are unknown and must be checked
 * when read. It is readonly: a change means a new object.
 */
export type Config = Readonly<Record<string, unknown>>

export interface Rule {
  name: string
  trigger_type: string
  trigger_config: Config
  action_type: string
  action_config: Config
}

/**
 * A recipe need not be complete. The one for a section move has empty configs, for which missingIn
 * answers 'Choose the person.'
 */
export const recipes: readonly (Rule & { description: string })[] = [
  {
    name: 'Auto-complete on all subtasks done',
    description: 'Mark parent task as complete when all subtasks are done',
    trigger_type: 'task_completed',
    trigger_config: { subtask_only: true },
    action_type: 'mark_complete',
    action_config: { target: 'parent' },
  },
  {
    name: 'Move to In Progress on assign',
    description: 'Move task to In Progress when someone is assigned',
    trigger_type: 'assignee_changed',
    trigger_config: { from: null },
    action_type: 'set_status',
    action_config: { status: 'in_progress' },
  },
  {
    name: 'High priority → Notify',
    description: 'Add an alert comment when a task is set to high/urgent priority',
    trigger_type: 'priority_changed',
    trigger_config: { to: ['urgent', 'high'] },
    action_type: 'add_comment',
    action_config: { content: '⚠️ This task has been marked as high priority!' },
  },
  {
    name: 'Auto-assign on section move',
    description: 'Set assignee when task moves to a specific section',
    trigger_type: 'task_moved_to_section',
    trigger_config: {},
    action_type: 'set_assignee',
    action_config: {},
  },
  {
    name: 'Due date reminder',
    description: 'Add comment when due date is approaching (1 day before)',
    trigger_type: 'due_date_approaching',
    trigger_config: { days_before: 1 },
    action_type: 'add_comment',
    action_config: { content: '⏰ This task is due tomorrow!' },
  },
]

/** What a rule still needs before it can do anything. */
export function missingIn({ action_type, action_config: config }: Rule): string | undefined {
  // Names the one key that an action cannot do without, and the words for it. mark_complete and
  // set_due_date have no entry, so they pass with an empty config.
  const needs: Record<string, [key: string, what: string] | undefined> = {
    set_status: ['status', 'the status'],
    set_priority: ['priority', 'the priority'],
    set_assignee: ['assignee_id', 'the person'],
    move_to_section: ['section_id', 'the section'],
    add_label: ['label_id', 'the label'],
    add_comment: ['content', 'the comment'],
  }
  const need = needs[action_type]
  // A missing or null value turns into an empty text, and blanks are trimmed, so a comment of
  // spaces gives 'Choose the comment.' The number 0 would become '0' and count as given.
  return need && !String(config[need[0]] ?? '').trim() ? `Choose ${need[1]}.` : undefined
}
