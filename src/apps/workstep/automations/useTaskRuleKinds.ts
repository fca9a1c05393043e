/*
 * Describes task rules for the shared rule list: the events they wait for, the actions they take,
 * the settings of both and some samples. The names of events and actions are the strings that end
 * up in a row's trigger_type and action_type, and the key of a setting is the key under which its
 * value is kept. Sections, labels and people come from hooks, so the description is built anew on
 * each render and follows their current lists. The samples depend on none of these and stay
 * outside the hook.
 */
import type { RuleKinds, RuleSetting } from '#core/rules/ruleKinds.ts'
import type { RuleStep } from '#lib/rules/ruleSteps.ts'
import { useTeam } from '../parts/useTeam.ts'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { useProject } from '../project/projectTasks.ts'
import { priorityOptions, statusOptions } from '../records/configs.ts'

/**
 * Sets no initial value. Where one is wanted it is spread over the result, as mark_complete does.
 */
const choice = (key: string, label: string, choices: RuleSetting['choices']): RuleSetting => ({
  key,
  label,
  kind: 'choice',
  choices,
})
/**
 * The id is the value, so a rule still means the same section or label after a rename.
 */
const named = (list: readonly { id: string; name: string }[]) =>
  list.map(({ id, name }) => ({ value: id, label: name }))

/**
 * Wraps one action as the whole list of steps, with the same id that ruleOf gives to a stored one.
 * Without settings the choice is left open, as in the sample that assigns somebody.
 */
const act = (action: string, settings = {}): RuleStep[] => [
  { kind: 'act', id: 'act', action, settings },
]

/**
 * The settings must use the keys and values that the hook below offers. In the first sample,
 * subtask_only lets a finished subtask start the rule, and the target 'parent' applies the action
 * to the task above it.
 */
const samples: RuleKinds['samples'] = [
  {
    name: 'Auto-complete on all subtasks done',
    description: 'Mark parent task as complete when all subtasks are done',
    event: 'task_completed',
    eventSettings: { subtask_only: true },
    steps: act('mark_complete', { target: 'parent' }),
  },
  {
    name: 'Move to In Progress on assign',
    description: 'Move task to In Progress when someone is assigned',
    event: 'assignee_changed',
    eventSettings: { from: null },
    steps: act('set_status', { status: 'in_progress' }),
  },
  {
    name: 'High priority → Notify',
    description: 'Add an alert comment when a task is set to high/urgent priority',
    event: 'priority_changed',
    eventSettings: { to: ['urgent', 'high'] },
    steps: act('add_comment', { content: '⚠️ This task has been marked as high priority!' }),
  },
  {
    name: 'Auto-assign on section move',
    description: 'Set assignee when task moves to a specific section',
    event: 'task_moved_to_section',
    steps: act('set_assignee'),
  },
  {
    name: 'Due date reminder',
    description: 'Add comment when due date is approaching (1 day before)',
    event: 'due_date_approaching',
    eventSettings: { days_before: 1 },
    steps: act('add_comment', { content: '⏰ This task is due tomorrow!' }),
  },
]

/** What the rules of a project can wait for and do. */
export function useTaskRuleKinds(): RuleKinds {
  const { sections } = useProject()
  const { labels } = useWorkstepApp()
  const people = useTeam().map(({ userId, name }) => ({ value: userId, label: name }))
  // Shared by the event and the action about sections, so both keep their choice as section_id.
  const section = choice('section_id', 'Section', named(sections))
  // The first option stands for two priorities at once and has a list as its value, in the same
  // order as in the sample. It is offered only for the event, because setting a priority needs a
  // single one.
  const priorities = [{ value: ['urgent', 'high'], label: 'Urgent or high' }, ...priorityOptions]
  // The start value of 0 is added where the action uses it.
  const days: RuleSetting = { key: 'days', label: 'Days from then', kind: 'number', most: 999 }
  // A flag can carry the value it stands for. The one for assignee_changed has null, matching
  // from: null in the sample, whereas subtask_only names none and the sample keeps true for it.
  // Changing these keys would part them from rules already saved.
  const events: RuleKinds['events'] = {
    task_created: { label: 'Task created', icon: '➕' },
    task_completed: {
      label: 'Task completed',
      icon: '✅',
      settings: [{ key: 'subtask_only', label: 'Subtasks only', kind: 'flag' }],
    },
    status_changed: {
      label: 'Status changed',
      icon: '🔄',
      settings: [choice('to', 'To', statusOptions)],
    },
    priority_changed: {
      label: 'Priority changed',
      icon: '🚩',
      settings: [choice('to', 'To', priorities)],
    },
    assignee_changed: {
      label: 'Assignee changed',
      icon: '👤',
      settings: [{ key: 'from', label: 'Tasks that nobody had', kind: 'flag', value: null }],
    },
    due_date_approaching: {
      label: 'Due date approaching',
      icon: '⏰',
      settings: [
        { key: 'days_before', label: 'Days before', kind: 'number', initial: 1, most: 60 },
      ],
    },
    task_moved_to_section: { label: 'Task moved to section', icon: '📂', settings: [section] },
    comment_added: { label: 'Comment added', icon: '💬' },
  }
  // Both cases are named choices, and mark_complete adds 'task' as the initial one, so the usual
  // case is visible and not just an empty field.
  const whichTask = choice('target', 'Which', [
    { value: 'task', label: 'The task itself' },
    { value: 'parent', label: 'Its parent, once all subtasks are done' },
  ])
  // Each action has exactly one setting. Its key has to agree with the config of saved rules,
  // since rowOf stores the settings of a step as they are.
  const actions: RuleKinds['actions'] = {
    set_status: {
      label: 'Set status',
      icon: '📋',
      settings: [choice('status', 'Status', statusOptions)],
    },
    set_priority: {
      label: 'Set priority',
      icon: '🚩',
      settings: [choice('priority', 'Priority', priorityOptions)],
    },
    set_assignee: {
      label: 'Set assignee',
      icon: '👤',
      settings: [choice('assignee_id', 'Person', people)],
    },
    move_to_section: { label: 'Move to section', icon: '📂', settings: [section] },
    add_label: {
      label: 'Add label',
      icon: '🏷️',
      settings: [choice('label_id', 'Label', named(labels))],
    },
    add_comment: {
      label: 'Add comment',
      icon: '💬',
      settings: [{ key: 'content', label: 'Comment', kind: 'long' }],
    },
    mark_complete: {
      label: 'Mark complete',
      icon: '✅',
      settings: [{ ...whichTask, initial: 'task' }],
    },
    set_due_date: { label: 'Set due date', icon: '📅', settings: [{ ...days, initial: 0 }] },
  }
  // A row of this app has a single action and no text of its own: ruleOf always gives an empty
  // description and one step. The entries in lacks go with that.
  return {
    app: 'workstep',
    noun: 'task',
    events,
    actions,
    samples,
    lacks: ['description', 'waiting', 'second'],
  }
}
