import { useState } from 'react'
import { ExerciseForm } from './equity/ExerciseForm.tsx'
import { OptionGrantCard } from './equity/OptionGrantCard.tsx'
import { PortalPage } from './equity/PortalPage.tsx'
import { PullToRefresh } from './equity/PullToRefresh.tsx'

/** The holder's grants, one card each. */
export default function MyEquityOptions() {
  const [exercising, setExercising] = useState<string>()
  return (
    <PortalPage>
      {({ equity, state, sessionToken }) => (
        <PullToRefresh onRefresh={state.refresh} isRefreshing={state.isFetching}>
          <h1 className="font-semibold text-2xl">Your options</h1>
          {equity.grants.length === 0 && (
            <p className="rounded-2xl border bg-card p-6 text-center text-lg text-muted-foreground">
              Options that {equity.company.name} grants you will be listed here.
            </p>
          )}
          {equity.grants.map((grant) =>
            grant.id === exercising ? (
              <ExerciseForm
                key={grant.id}
                grant={grant}
                company={equity.company}
                sessionToken={sessionToken}
                onDone={() => {
                  setExercising(undefined)
                  state.refresh()
                }}
                onCancel={() => setExercising(undefined)}
              />
            ) : (
              <OptionGrantCard
                key={grant.id}
                grant={grant}
                currency={equity.company.currency}
                onExercise={() => setExercising(grant.id)}
              />
            ),
          )}
        </PullToRefresh>
      )}
    </PortalPage>
  )
}
