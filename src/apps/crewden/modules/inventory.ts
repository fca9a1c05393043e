/*
 * Describes stock kept for the workplace, with reorder settings and three stock levels as
 * statuses.
 */
import { Boxes } from 'lucide-react'
import { choice, defineModule, flag, long, money, text, whole } from '../records/module.ts'

/**
 * The statuses have neither verb nor from, so this module declares no step between them.
 * quantity_on_hand may go below zero, while the reorder numbers don't ask for that. A blank count
 * becomes 0, but unit_cost names no such value. total_value is declared with form set to false.
 */
export default defineModule({
  table: 'crewden_workplace_inventory',
  noun: 'inventory item',
  icon: Boxes,
  hint: 'What is in store for the workplace. Goods that are sold stand in finance.',
  right: 'shared',
  people: [],
  messages: { added: 'Item added to inventory', refused: 'Failed to add item' },
  fields: [
    text('item_name', { required: true }),
    money('total_value', { form: false }),
    choice('item_type', 'office_supply furniture electronics cleaning safety kitchen'),
    choice('category', 'general consumable durable'),
    choice('unit_of_measure', 'piece box pack kilogram litre'),
    whole('quantity_on_hand', { label: 'On hand', blank: 0, allowNegative: true }),
    money('unit_cost'),
    whole('reorder_point', { blank: 0 }),
    whole('reorder_quantity', { blank: 0 }),
    text('item_code'),
    text('brand'),
    text('supplier'),
    text('storage_location'),
    text('bin_number'),
    text('barcode'),
    flag('auto_reorder', { label: 'Reorder by itself' }),
    flag('is_restricted', { label: 'Restricted' }),
    long('notes'),
  ],
  statuses: {
    in_stock: {},
    low_stock: {},
    out_of_stock: {},
  },
})
