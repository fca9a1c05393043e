import { useQuery } from '@tanstack/react-query'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { LimitForm } from './LimitForm.tsx'
import { saveSuiteLimit, suiteLimit } from './suiteLimit.ts'

/** What everyone may spend over all workspaces, for whoever looks after the system. */
export function SuiteLimit() {
  const limit = useQuery(suiteLimit)
  return (
    <Section
      title="Limit over all workspaces"
      description="What anyone may spend in the whole suite, however many workspaces they open."
    >
      <QueryView query={limit} failure="The limit could not be loaded.">
        {(stored) => (
          <LimitForm
            key={JSON.stringify(stored)}
            label="Limit over all workspaces"
            limit={stored}
            onSave={saveSuiteLimit}
          />
        )}
      </QueryView>
    </Section>
  )
}
