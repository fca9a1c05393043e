import { useQuery } from '@tanstack/react-query'
import { type RowChange, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { queryClient, tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'

/** How a person's documents look. The logo, colours and footer are also those of their booking page. */
export interface DocumentBranding {
  logo_url: string | null
  primary_color: string
  accent_color: string
  font_family: string
  company_name: string
  footer_text: string | null
  hide_powered_by: boolean
}

export const defaultBranding: DocumentBranding = {
  logo_url: null,
  primary_color: '#111827',
  accent_color: '#1d4ed8',
  font_family: 'sans',
  company_name: '',
  footer_text: null,
  hide_powered_by: false,
}

const columns =
  'logo_url, primary_color, accent_color, document_font, document_company_name, footer_text, hide_powered_by'

export const brandingOf = (userId: string | undefined) =>
  tableQuery<DocumentBranding>({
    key: ['document-branding', userId ?? null],
    tables: ['booking_page_branding'],
    enabled: Boolean(userId),
    read: async (signal) => {
      const row = dataOf(
        await supabase
          .from('booking_page_branding')
          .select(columns)
          .eq('user_id', userId ?? '')
          .abortSignal(signal)
          .maybeSingle(),
      )
      if (!row) return defaultBranding
      return {
        logo_url: row.logo_url,
        primary_color: row.primary_color || defaultBranding.primary_color,
        accent_color: row.accent_color || defaultBranding.accent_color,
        font_family: row.document_font || defaultBranding.font_family,
        company_name: row.document_company_name ?? '',
        footer_text: row.footer_text,
        hide_powered_by: row.hide_powered_by,
      }
    },
  })

/** Stores what was changed, and shows it at once. */
async function saveBranding(userId: string, patch: Partial<DocumentBranding>): Promise<void> {
  const { font_family, company_name, ...shared } = patch
  const row: RowChange<'booking_page_branding'> = {
    ...shared,
    ...(font_family !== undefined && { document_font: font_family }),
    ...(company_name !== undefined && { document_company_name: company_name }),
  }
  const key = brandingOf(userId).queryKey
  queryClient.setQueryData(key, (held = defaultBranding) => ({ ...held, ...patch }))
  await write({
    run: async () =>
      dataOf(
        await supabase
          .from('booking_page_branding')
          .upsert({ ...row, user_id: userId }, { onConflict: 'user_id' })
          .select('id')
          .single(),
      ),
    changes: ['booking_page_branding'],
    failure: 'Failed to save branding',
  })
}

export function useDocumentBranding(userId: string | undefined) {
  const query = useQuery(brandingOf(userId))
  return {
    branding: query.data ?? defaultBranding,
    loading: query.isLoading,
    saveBranding: async (patch: Partial<DocumentBranding>) => {
      if (userId) await saveBranding(userId, patch)
    },
  }
}
