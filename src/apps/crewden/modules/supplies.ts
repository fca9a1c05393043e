/*
 * Declares the list of office supplies, with the stock count and the reorder point as whole
 * numbers.
 */
import { Paperclip } from 'lucide-react'
import { choice, defineModule, flag, long, money, text, whole } from '../records/module.ts'

/**
 * plural is spelled out because adding an s to the noun would give the wrong word. The numbers
 * carry their default twice, as the text '5' in initial and the number 5 in blank, so change both
 * together.
 */
export default defineModule({
  table: 'crewden_office_supplies',
  noun: 'supply',
  plural: 'supplies',
  icon: Paperclip,
  hint: 'Pens, paper and the like.',
  right: 'shared',
  people: [],
  messages: { added: 'Supply item added', refused: 'Failed to add item' },
  fields: [
    text('item_name', { required: true }),
    choice('item_category', 'general paper writing desk technology kitchen'),
    choice('unit_of_measure', 'each box pack ream'),
    whole('quantity_in_stock', { label: 'In stock', initial: '0', blank: 0 }),
    whole('reorder_point', { initial: '5', blank: 5 }),
    money('unit_price'),
    text('brand'),
    text('sku', { label: 'SKU' }),
    text('preferred_vendor'),
    text('storage_location'),
    flag('auto_reorder', { label: 'Reorder by itself' }),
    flag('is_eco_friendly', { label: 'Eco-friendly' }),
    long('notes'),
  ],
  statuses: {
    in_stock: {},
    out_of_stock: {},
  },
})
