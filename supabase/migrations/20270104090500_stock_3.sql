-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.ledgra_deliver_invoice(p_invoice_id uuid, p_warehouse_id uuid default null) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v_id uuid;
begin
  perform app.require_finance((select company_id from public.ledgra_invoices where id = p_invoice_id), 'sales.post');
  v_id := app.make_next('invoice', p_invoice_id, 'delivery_note');
  update public.ledgra_delivery_notes set warehouse_id = p_warehouse_id where id = v_id;
  perform app.move_document('delivery_note', v_id, 'packed');
  perform app.move_document('delivery_note', v_id, 'shipped');
  return app.document_row('delivery_note', v_id);
end $$;

select app.offer('public.ledgra_deliver_invoice(uuid,uuid)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
