interface PromptContext {
  selection?: string
  pageTitle?: string
  pageContent?: string
  workspaceName?: string
  now?: Date
}

/** The variables as they are offered where a prompt is written. */
export const promptVariables = {
  selection: 'Marked text',
  page_title: 'Title of the page',
  page_content: 'Text of the page',
  workspace_name: 'Name of the workspace',
  date: 'Today',
  time: 'Time of day',
} as const

type Variable = keyof typeof promptVariables

const twoDigits = (value: number) => String(value).padStart(2, '0')

function valueFor(name: Variable, { now = new Date(), ...context }: PromptContext) {
  switch (name) {
    case 'selection':
      return context.selection
    case 'page_title':
      return context.pageTitle
    case 'page_content':
      return context.pageContent
    case 'workspace_name':
      return context.workspaceName
    case 'date':
      return [
        String(now.getFullYear()).padStart(4, '0'),
        twoDigits(now.getMonth() + 1),
        twoDigits(now.getDate()),
      ].join('-')
    case 'time':
      return `${twoDigits(now.getHours())}:${twoDigits(now.getMinutes())}`
  }
}

/** Fills in what a prompt has between double braces. Names that mean nothing stay as they are written. */
export function expandPromptVariables(prompt: string, context: PromptContext = {}) {
  const usedVariables = new Set<Variable>()
  const missingVariables = new Set<Variable>()
  const text = prompt.replace(/\{\{ *([a-z_]\w*) *\}\}/gi, (written, typed: string) => {
    const name = typed.toLowerCase() as Variable
    if (!Object.hasOwn(promptVariables, name)) return written
    usedVariables.add(name)
    const value = valueFor(name, context)
    if (value) return value
    missingVariables.add(name)
    return `(no ${promptVariables[name].toLowerCase()})`
  })
  return { text, usedVariables: [...usedVariables], missingVariables: [...missingVariables] }
}
