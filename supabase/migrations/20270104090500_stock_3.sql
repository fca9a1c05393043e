-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.ledgra_deliver_invoice(p_invoice_id uuid, p_warehouse_id uuid default null) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_id uuid;
  v_warehouse uuid;
  v_there uuid[];
begin
  perform app.require_finance((select company_id from public.ledgra_invoices where id = p_invoice_id), 'sales.post');
  v_id := app.make_next('invoice', p_invoice_id, 'delivery_note');
  update public.ledgra_delivery_notes set warehouse_id = coalesce(p_warehouse_id, app.default_warehouse(company_id)) where id = v_id
  returning warehouse_id into v_warehouse;
  v_there := array(select item_id from public.ledgra_stock_locations where warehouse_id = v_warehouse and quantity_on_hand > 0);
  -- The rest stays undelivered, for another warehouse. Where nothing is there at all, shipping says so.
  if exists (select from public.ledgra_delivery_note_lines where delivery_note_id = v_id and item_id = any (v_there)) then
    delete from public.ledgra_delivery_note_lines where delivery_note_id = v_id and item_id <> all (v_there);
    update public.ledgra_delivery_note_lines l set quantity = least(l.quantity, s.quantity_on_hand)
    from public.ledgra_stock_locations s where l.delivery_note_id = v_id and s.item_id = l.item_id and s.warehouse_id = v_warehouse;
  end if;
  perform app.move_document('delivery_note', v_id, 'packed');
  perform app.move_document('delivery_note', v_id, 'shipped');
  return app.document_row('delivery_note', v_id);
end $$;

select app.offer('public.ledgra_deliver_invoice(uuid,uuid)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
