import { createClient } from '@supabase/supabase-js'
import { QueryClientProvider } from '@tanstack/react-query'
import { type ReactNode, useState } from 'react'
import { MemoryRouter, Route, Routes } from 'react-router'
import { registerApps, type SuiteApp } from '#core/apps/suiteApps.ts'
import { connect } from '#core/data/client.ts'
import { queryClient } from '#core/data/queries.ts'
import { useSettledLocation } from '#core/frame/useSettledLocation.ts'
import { AppLauncherProvider } from '#core/launcher/AppLauncherProvider.tsx'
import { AuthProvider } from '#core/session/AuthProvider.tsx'
import { WorkspaceProvider } from '#core/workspaces/WorkspaceProvider.tsx'

const userId = '5b1f2c7e-0000-4000-8000-000000000001'
const rows: Record<string, object[]> = {
  profiles: [
    { user_id: userId, display_name: 'Marit Solberg' },
    { user_id: '5b1f2c7e-0000-4000-8000-000000000002', display_name: 'Jonas Haugen' },
  ],
  workspace_members: [{ workspace_id: 'w1', role: 'editor' }],
  workspaces: [{ id: 'w1', name: 'Solberg Construction' }],
  history: [
    {
      id: 3,
      event: 'signed',
      actor_name: 'Jonas Haugen',
      record_title: 'Roof of the north hall',
      details: { from: 'sent', to: 'signed' },
      created_at: new Date(Date.now() - 7_200_000).toISOString(),
    },
    {
      id: 2,
      event: 'changed',
      actor_name: 'Rule “Long notice”',
      record_title: 'Roof of the north hall',
      details: {
        changes: {
          owner_id: { from: null, to: 'Marit Solberg' },
          ends_on: { from: '2027-03-31', to: '2028-03-31' },
        },
      },
      created_at: new Date(Date.now() - 90_000_000).toISOString(),
    },
    {
      id: 1,
      event: 'commented',
      actor_name: 'Marit Solberg',
      record_title: 'Roof of the north hall',
      details: { message: 'Who signs for the subcontractor?' },
      created_at: new Date(Date.now() - 180_000_000).toISOString(),
    },
  ],
}

/** Answers reads from the rows above, and takes writes without keeping them. */
async function answer(input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
  const table = /\/rest\/v1\/(\w+)/.exec(String(input))?.[1] ?? ''
  const found = rows[table] ?? []
  const wantsOne = new Headers(init?.headers).get('accept')?.includes('pgrst.object')
  return Response.json(wantsOne ? (found[0] ?? null) : found)
}

const session = JSON.stringify({
  access_token: 'sample',
  refresh_token: 'sample',
  token_type: 'bearer',
  expires_at: 4_102_444_800,
  user: { id: userId, email: 'marit@solberg.example', app_metadata: {}, user_metadata: {} },
})

function enter(apps: readonly SuiteApp[]): void {
  globalThis.__SHAREWICK__ = { target: 'orvane' }
  connect(
    createClient('http://gallery.invalid', 'sample', {
      global: { fetch: answer },
      auth: {
        autoRefreshToken: false,
        storage: { getItem: () => session, setItem: () => {}, removeItem: () => {} },
      },
    }),
  )
  registerApps(apps)
}

interface SampleSuiteProps {
  apps: readonly SuiteApp[]
  /** The address to begin at. */
  path: string
  children: ReactNode
}

/** A signed-in member of a workspace, for pieces that only stand inside the suite. */
export function SampleSuite({ apps, path, children }: SampleSuiteProps) {
  useState(() => enter(apps))
  return (
    <MemoryRouter initialEntries={[path]}>
      <QueryClientProvider client={queryClient}>
        <AuthProvider>
          <WorkspaceProvider>
            <AppLauncherProvider>
              <Settled>{children}</Settled>
            </AppLauncherProvider>
          </WorkspaceProvider>
        </AuthProvider>
      </QueryClientProvider>
    </MemoryRouter>
  )
}

/** As in the page itself, unsaved work holds the address back. */
const Settled = ({ children }: { children: ReactNode }) => (
  <Routes location={useSettledLocation()}>
    <Route path="*" element={children} />
  </Routes>
)
