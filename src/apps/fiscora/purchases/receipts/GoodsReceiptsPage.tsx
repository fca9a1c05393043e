import { useQuery } from '@tanstack/react-query'
import { useFrame } from '#core/frame/useFrame.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { GoodsReceiptDetail } from './GoodsReceiptDetail.tsx'
import { GoodsReceiptsList } from './GoodsReceiptsList.tsx'
import { goodsReceipt } from './goodsReceipts.ts'

export default function GoodsReceiptsPage() {
  const { detail, open } = useFrame()
  const query = useQuery(goodsReceipt(detail || undefined))
  if (!detail) return <GoodsReceiptsList />
  return (
    <QueryView query={query} failure="The goods receipt could not be loaded.">
      {(receipt) =>
        receipt ? (
          <GoodsReceiptDetail receipt={receipt} onClose={() => open('goods-receipts')} />
        ) : (
          <GoodsReceiptsList />
        )
      }
    </QueryView>
  )
}
