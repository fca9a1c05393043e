import { codeBlock } from './code/codeBlock.ts'
import { formField } from './signing/formField.ts'

/** The stored nodes of every long text that look and work the same in each app. */
export const writingNodes = [codeBlock, formField]
