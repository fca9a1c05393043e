import './fiscora.css'
import { FinanceAppRoot } from './frame/FinanceAppRoot.tsx'
import { FinanceAppStateProvider } from './frame/FinanceAppState.tsx'

/**
 * The finance app: one company's books, and every section around them. A section is a folder with a
 * `views.ts` that lists its screens, a page of the settings one with a `panels.ts`; both are found by
 * themselves. `companies/` shows how either is written.
 */
export default function FiscoraApp() {
  return (
    <FinanceAppStateProvider>
      <FinanceAppRoot />
    </FinanceAppStateProvider>
  )
}
