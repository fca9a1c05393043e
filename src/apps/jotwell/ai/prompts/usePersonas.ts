import { useQuery } from '@tanstack/react-query'
import { useCallback, useMemo } from 'react'
import { type NewRow, type Row, supabase } from '#core/data/client.ts'
import { refreshTables, tableQuery } from '#core/data/queries.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'

export interface AiPersona {
  id: string
  userId: string
  name: string
  description: string
  systemPrompt: string
  defaultModel: string | null
  icon: string | null
  scope: 'personal' | 'workspace'
}

export type PersonaInput = Omit<AiPersona, 'id' | 'userId'>

const personaOf = (row: Row<'jotwell_ai_personas'>): AiPersona => ({
  id: row.id,
  userId: row.user_id,
  name: row.name,
  description: row.description,
  systemPrompt: row.system_prompt,
  defaultModel: row.default_model,
  icon: row.icon,
  scope: row.scope === 'workspace' ? 'workspace' : 'personal',
})

const personas = (userId: string | undefined, workspaceId: string | null | undefined) =>
  tableQuery<AiPersona[]>({
    key: ['ai-personas', userId ?? null, workspaceId ?? null],
    tables: ['jotwell_ai_personas'],
    enabled: Boolean(userId),
    read: async (signal) => {
      const own = `user_id.eq.${userId}`
      const { data, error } = await supabase
        .from('jotwell_ai_personas')
        .select()
        .or(workspaceId ? `${own},workspace_id.eq.${workspaceId}` : own)
        .order('created_at')
        .abortSignal(signal)
      if (error) throw error
      return data.map(personaOf)
    },
  })

const none: AiPersona[] = []

/** The personas that the assistant can take on, one's own and those of the workspace. */
export function usePersonas(workspaceId?: string | null) {
  const myUserId = useAuth().user?.id
  const { data, error, isLoading } = useQuery(personas(myUserId, workspaceId))
  const refresh = useCallback(() => refreshTables(['jotwell_ai_personas']), [])

  const writes = useMemo(() => {
    const rowOf = (input: PersonaInput): NewRow<'jotwell_ai_personas'> => ({
      scope: input.scope,
      workspace_id: input.scope === 'workspace' ? (workspaceId ?? null) : null,
      name: input.name.trim(),
      description: input.description.trim(),
      system_prompt: input.systemPrompt.trim(),
      default_model: input.defaultModel,
      icon: input.icon,
    })
    const rows = () => supabase.from('jotwell_ai_personas')
    const done = async ({ error: failure }: { error: unknown }) => {
      if (failure) throw failure
      await refresh()
    }
    return {
      create: async (input: PersonaInput) => {
        if (!myUserId) throw new Error('Not signed in')
        await done(
          await rows()
            .insert({ ...rowOf(input), user_id: myUserId })
            .select()
            .single(),
        )
      },
      update: async (id: string, input: PersonaInput) =>
        done(await rows().update(rowOf(input)).eq('id', id).select().single()),
      remove: async (id: string) => done(await rows().delete().eq('id', id).select().single()),
    }
  }, [myUserId, workspaceId, refresh])

  return {
    personas: data ?? none,
    loading: isLoading,
    error: error ? error.message || 'Could not load personas' : undefined,
    myUserId,
    refresh,
    ...writes,
  }
}
