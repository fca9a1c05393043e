import { useQuery } from '@tanstack/react-query'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { LimitForm } from '#core/ai/LimitForm.tsx'
import { SuiteLimit } from '#core/ai/SuiteLimit.tsx'
import { usualLimit } from '#core/ai/suiteLimit.ts'
import { usePeople } from '#core/talk/usePeople.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useSuperAdmin } from '#core/workspaces/suiteFlags.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { AiSpendMeter } from './AiSpendMeter.tsx'
import { memberUsage, saveWorkspaceLimit, workspaceLimit } from './limits.ts'
import { useAiSpend } from './useAiSpend.ts'

/** What AI costs, and what it may cost. */
export default function AiUsageView() {
  const { currentWorkspace } = useWorkspace()
  const { isSuperAdmin } = useSuperAdmin()
  const spend = useAiSpend(currentWorkspace?.id)
  return (
    <div className="mx-auto flex w-full max-w-2xl flex-col gap-8">
      <AiNotice />
      <Section
        title="Your spending"
        description="It begins anew on the first of each month, and counts every app that uses AI."
      >
        <div className="rounded-lg border bg-card p-4">
          <AiSpendMeter
            usage={spend.data}
            loading={spend.loading && !spend.data}
            error={spend.error}
            onRetry={spend.refresh}
          />
        </div>
      </Section>
      {currentWorkspace && reaches(currentWorkspace.role, 'admin') && (
        <WorkspaceLimits workspaceId={currentWorkspace.id} name={currentWorkspace.name} />
      )}
      {isSuperAdmin && <SuiteLimit />}
    </div>
  )
}

function WorkspaceLimits({ workspaceId, name }: { workspaceId: string; name: string }) {
  const limit = useQuery(workspaceLimit(workspaceId))
  return (
    <>
      <Section
        title={`Limit in ${name}`}
        description="What each member may spend here. The limit over all workspaces holds besides."
      >
        <QueryView query={limit} isEmpty={() => false} failure="The limit could not be loaded.">
          {(stored) => (
            <LimitForm
              key={JSON.stringify(stored)}
              label={`Limit in ${name}`}
              limit={stored ?? usualLimit}
              onSave={(next) => saveWorkspaceLimit(workspaceId, next)}
            />
          )}
        </QueryView>
      </Section>
      <MemberUsage workspaceId={workspaceId} />
    </>
  )
}

function MemberUsage({ workspaceId }: { workspaceId: string }) {
  const usage = useQuery(memberUsage(workspaceId))
  const people = usePeople(usage.data?.map(({ user_id }) => user_id) ?? [])
  return (
    <Section title="Members this month">
      <QueryView query={usage} failure="What members have spent could not be loaded.">
        {(members) => (
          <ul className="divide-y rounded-lg border bg-card">
            {members.map(({ user_id, total_cost_usd, calls }) => {
              const { name, avatarUrl } = people(user_id)
              return (
                <li key={user_id} className="flex h-11 items-center gap-2.5 px-3">
                  <Avatar name={name} src={avatarUrl} />
                  <span className="min-w-0 flex-1 truncate">{name}</span>
                  <span className="text-muted-foreground text-xs tabular-nums">
                    {calls === 1 ? '1 call' : `${calls} calls`}
                  </span>
                  <span className="w-20 text-right tabular-nums" title={`$${total_cost_usd}`}>
                    ${Number(total_cost_usd).toFixed(2)}
                  </span>
                </li>
              )
            })}
          </ul>
        )}
      </QueryView>
    </Section>
  )
}
