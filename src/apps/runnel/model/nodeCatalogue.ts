/*
 * Describes the kinds of node a workflow can hold and answers questions about them. The catalogue
 * is a fixed list searched by type; its default settings double as the list of required fields,
 * from which isComplete decides whether a node is ready. Input and output descriptions stand in a
 * table of their own under the same type names.
 */
import type { RunnelNode } from './workflow.ts'

export interface RunnelNodeType {
  type: string
  label: string
  description: string
  category: string
  icon: string
  bgColor: string
  /** Its fields are the ones to fill in. */
  defaultConfig: Record<string, string>
  /** What often follows. */
  suggestions: string[]
}

/**
 * The keys are the category values that catalogue entries carry, so a new category has to be added
 * here and used there under the same key.
 */
export const nodeCategories = [
  { key: 'trigger', label: 'Triggers' },
  { key: 'communication', label: 'Communication' },
  { key: 'work', label: 'Work' },
  { key: 'logic', label: 'Logic' },
]

const actions = ['action-send-email', 'action-create-task', 'action-send-notification']

/**
 * Builds an entry and derives its background from the category: triggers and logic have their own
 * tint, all others share one. The first argument is a tuple, so the order type, label,
 * description, icon matters.
 */
const entry = (
  [type, label, description, icon]: [string, string, string, string],
  category: string,
  fields: Record<string, string>,
  suggestions: string[] = [],
): RunnelNodeType => ({
  type,
  label,
  description,
  category,
  icon,
  bgColor:
    category === 'trigger'
      ? 'bg-primary-tint'
      : category === 'logic'
        ? 'bg-warning-tint'
        : 'bg-accent',
  defaultConfig: fields,
  suggestions,
})

/**
 * Types must be unique, since a search stops at the first match, and each suggestion names another
 * type from this list. A default that isn't empty counts as filled: an HTTP request starts with
 * the method GET and lacks only its url.
 */
export const nodeCatalogue: RunnelNodeType[] = [
  entry(
    ['trigger-app-event', 'App event', 'When something happens in an app', '⚡'],
    'trigger',
    { app: '', event: '' },
    ['logic-condition', ...actions],
  ),
  entry(['trigger-schedule', 'Schedule', 'At set times', '⏰'], 'trigger', { cron: '' }, [
    'action-http-request',
    ...actions,
  ]),
  entry(
    ['action-send-email', 'Send e-mail', 'Writes to somebody', '✉️'],
    'communication',
    { to: '', subject: '', body: '' },
    ['action-create-task'],
  ),
  entry(['action-send-notification', 'Notify', 'Tells a channel', '🔔'], 'communication', {
    channel: '',
    message: '',
  }),
  entry(
    ['action-http-request', 'HTTP request', 'Asks another system', '🌐'],
    'work',
    { method: 'GET', url: '' },
    ['action-filter', 'logic-condition'],
  ),
  entry(
    ['action-create-task', 'Create task', 'Adds a task to a project', '✅'],
    'work',
    { project: '', title: '' },
    ['action-send-notification'],
  ),
  entry(
    ['action-filter', 'Filter', 'Keeps what meets a condition', '🧹'],
    'work',
    { condition: '' },
    ['logic-loop', ...actions],
  ),
  entry(
    ['logic-condition', 'Condition', 'Goes one way or the other', '🔀'],
    'logic',
    { condition: '' },
    actions,
  ),
  entry(['logic-switch', 'Switch', 'Goes one of several ways', '🎛️'], 'logic', {}, actions),
  entry(['logic-loop', 'Loop', 'Repeats for each record', '🔁'], 'logic', {}, actions),
]

/**
 * Gives undefined for a type the catalogue doesn't know, so callers need a fallback.
 */
export const getNodeType = (type: string): RunnelNodeType | undefined =>
  nodeCatalogue.find((each) => each.type === type)

const event = { payload: 'What happened', timestamp: 'When it happened' }
/**
 * Not every type is described: notify, switch and loop have no entry. The undefined in the type
 * makes readers of the table allow for that.
 */
export const nodeSchemas: Record<
  string,
  { input: Record<string, string>; output: Record<string, string> } | undefined
> = {
  'trigger-app-event': { input: {}, output: event },
  'trigger-schedule': { input: {}, output: event },
  'action-send-email': {
    input: { to: 'Address', subject: 'Text', body: 'Text' },
    output: { messageId: 'Text', status: 'Text', delivered: 'Yes or no' },
  },
  'action-http-request': {
    input: { method: 'GET, POST …', url: 'Address', headers: 'Names and values' },
    output: { status: 'Number', body: 'What came back', headers: 'Names and values' },
  },
  'action-create-task': {
    input: { project: 'Name', title: 'Text' },
    output: { taskId: 'Text', created: 'Yes or no' },
  },
  'action-filter': {
    input: { records: 'List', condition: 'Expression' },
    output: { filtered: 'List', count: 'Number' },
  },
  'logic-condition': {
    input: { value: 'Expression', context: 'What is known so far' },
    output: { result: 'Yes or no', branch: 'The way taken' },
  },
}

/** What stands at the line from a node's nth output. */
export function outputLabel({ type }: Pick<RunnelNode, 'type'>, index: number): string | undefined {
  // The index counts from 0, so a third output of a condition or loop has no label. A switch has
  // no upper limit and counts from 1 for the reader: index 0 is "case 1".
  if (type === 'logic-condition') return ['true', 'false'][index]
  if (type === 'logic-loop') return ['each', 'done'][index]
  return type === 'logic-switch' ? `case ${index + 1}` : undefined
}

/**
 * Blanks alone don't count as filled, nor does a missing value.
 */
export const isFilled = (value: string | undefined): boolean => (value ?? '').trim() !== ''

/**
 * Checks the fields of the default settings and ignores any extra ones. A type without fields, or
 * one not in the catalogue, is complete, because every holds for an empty list.
 */
export const isComplete = ({ type, config }: Pick<RunnelNode, 'type' | 'config'>): boolean =>
  Object.keys(getNodeType(type)?.defaultConfig ?? {}).every((field) => isFilled(config[field]))
