import { fillIn } from '#lib/richText/fillIn.ts'
import { useOpenDocument } from '../../frame/openDocument.ts'
import { useScrivanaOverlayContext } from '../../frame/overlayContext.ts'
import { missingVariables } from './usedVariables.ts'
import { variableLabel } from './VariableField.tsx'

const namedAtMost = 6

/** What readers of the open document would find as "{{client_name}}", and the way to where it is filled in. */
export function useMissingVariables(onLeave: () => void) {
  const { content, values } = useOpenDocument()
  const { setRightSidebarVisible, setRightSidebarPanel } = useScrivanaOverlayContext()
  const missing = missingVariables(fillIn(content(), values))
  const more = missing.length - namedAtMost
  const names = missing.slice(0, namedAtMost).map(variableLabel).join(', ')
  return {
    /** Empty where nothing is missing. */
    names: more > 0 ? `${names} and ${more} more` : names,
    openVariables: () => {
      onLeave()
      setRightSidebarVisible(true)
      setRightSidebarPanel('variables')
    },
  }
}
