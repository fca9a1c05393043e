import { CopyCheck, MessageSquare, Plug, Sparkles } from 'lucide-react'
import { useCommentedCells } from '../grid/useCommentedCells.ts'
import type { SheetParts } from '../workbook/sheetParts.ts'
import { useSheet } from '../workbook/useSheet.ts'

const useCommentCount = () => useCommentedCells(useSheet().databaseId).cells.size

export default {
  dialogs: {
    rowDetail: () => import('./rowDetail/RowDetail.tsx'),
    comments: () => import('./rowDetail/CellCommentsPopover.tsx'),
    duplicates: () => import('./duplicates/DuplicatesDialog.tsx'),
    enrich: () => import('./enrich/GridmereAIEnrichDialog.tsx'),
    integrations: () => import('./programs/IntegrationsDialog.tsx'),
  },
  tools: [
    {
      key: 'comments',
      label: 'Comments on this cell',
      icon: MessageSquare,
      useCount: useCommentCount,
    },
    { key: 'duplicates', label: 'Find duplicates', icon: CopyCheck, isRare: true },
    { key: 'enrich', label: 'Enrich rows', icon: Sparkles, isForEditors: true, isRare: true },
    { key: 'integrations', label: 'Connect other systems', icon: Plug, isRare: true },
  ],
} satisfies SheetParts
