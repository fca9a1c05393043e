import { isObject, readFilled, readList, readObject, readText } from '../read.ts'

export type StepType =
  | 'send'
  | 'approve'
  | 'notify'
  | 'email'
  | 'create_document'
  | 'update_status'
  | 'archive'
  | 'tag'
  | 'condition'
  | 'wait'
  | 'delay'
  | 'loop'
  | 'webhook'
  | 'assign_team'
  | 'transform'

/** One step of a workflow, as it is stored with it. */
export interface WorkflowStep {
  id: string
  type: StepType
  label: string
  description?: string
  /** The step's settings by name. */
  config: Record<string, string>
  /** Of a branching step: the way when it holds, then the way when it doesn't. */
  conditionBranches?: { label: string }[]
  /** "stop" when empty; "continue" or "retry". */
  errorHandling?: string
  /** Of a step that a loop repeats: the signer for whom this one runs. */
  signerId?: string
}

/** A workflow's stored steps; what can't be read as one is left out. */
export const readSteps = (stored: unknown): WorkflowStep[] =>
  readList(stored)
    .filter(isObject)
    .flatMap((step, index): WorkflowStep[] => {
      const type = readText(step.type, '') as StepType
      if (!type) return []
      const config = Object.entries(readObject(step.config)).map(([name, value]) => [
        name,
        String(value ?? ''),
      ])
      const branches = readList(step.conditionBranches).map((branch) => ({
        label: readText(readObject(branch).label, ''),
      }))
      return [
        {
          // A run remembers by it where it stands.
          id: readFilled(step.id) ?? String(index),
          type,
          label: readText(step.label, type),
          description: readFilled(step.description),
          config: Object.fromEntries(config),
          ...(branches.length > 0 && { conditionBranches: branches }),
          errorHandling: readFilled(step.errorHandling),
          signerId: readFilled(step.signerId),
        },
      ]
    })

/** What can start a workflow, or end its waiting. */
export const workflowEvents = {
  created: 'An agreement is created',
  sent: 'An agreement is sent',
  viewed: 'A signer opens it',
  signed: 'Someone signs',
  completed: 'Everyone has signed',
  declined: 'A signer declines',
  expired: 'The time to sign runs out',
  voided: 'It is withdrawn',
} as const
