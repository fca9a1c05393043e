import { isObject, type JsonObject, readList, readObject, readText } from '../read.ts'

/** A step as it is stored: those of a series keep what they ask for under "data", all others under "config". */
export interface AutomationNode {
  id: string
  type: string
  kind?: string
  label: string
  config?: JsonObject
  data?: JsonObject
}

export interface AutomationStep {
  id: string
  type: string
  /** What it tests or does: "opened", "add_tag". */
  does: string
  /** Which tag, event, segment, stage or audience. */
  value: string
  /** Where its mail is written. */
  campaignId: string
  milliseconds: number
  /** A mail server that is away comes back. */
  errorHandling: 'retry'
}

export const delayUnits = [
  { value: 'minutes', label: 'minutes', milliseconds: 60_000 },
  { value: 'hours', label: 'hours', milliseconds: 3_600_000 },
  { value: 'days', label: 'days', milliseconds: 86_400_000 },
  { value: 'weeks', label: 'weeks', milliseconds: 604_800_000 },
]

export const readNodes = (nodes: unknown): AutomationNode[] =>
  readList(nodes)
    .filter(isObject)
    .map(
      ({ id, type, label, ...others }) =>
        ({
          ...others,
          id: readText(id, ''),
          type: readText(type, ''),
          label: readText(label, ''),
        }) as AutomationNode,
    )

/** What a step asks for, wherever it keeps that. */
export const askedOf = ({ config, data }: Pick<AutomationNode, 'config' | 'data'>): JsonObject =>
  readObject(config ?? data)

export const readSteps = (nodes: unknown): AutomationStep[] =>
  readNodes(nodes).map((node) => {
    const asked = askedOf(node)
    const unit = delayUnits.find(({ value }) => value === (asked.delay_unit || 'days'))
    return {
      id: node.id,
      type: node.type,
      does: readText(asked.test, '') || readText(node.kind, ''),
      value: readText(asked.value, '').trim(),
      campaignId: readText(asked.campaign_id, ''),
      milliseconds: Number(asked.delay_value) * (unit?.milliseconds ?? 0),
      errorHandling: 'retry',
    }
  })
