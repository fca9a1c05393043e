-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.ledgra_save_document(
  p_company_id uuid, p_kind text, p_document jsonb, p_lines jsonb default null, p_status text default null, p_details jsonb default '{}'
) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  k app.document_kinds;
  v_document jsonb := p_document;
  v_lines jsonb;
  v_key text;
  v_id uuid;
begin
  -- As many rows as any other request writes: everyone else waits for it.
  if jsonb_array_length(p_lines) > 5000 then
    raise exception 'A document has at most 5,000 lines.' using errcode = '22023';
  end if;
  select * into k from app.document_kinds where kind = p_kind;
  perform app.require_finance(p_company_id, coalesce(k.area, 'sales') || '.edit');
  select key into v_key from jsonb_object_keys(p_document) key
  where key ~ '^(company_id|status|subtotal|total|.*_total|amount_.*|created_.*|updated_at|journal_.*|converted_.*|linked_.*|source_.*|sent_at|paid_at|posted_at|received_at|processed_at|exported_at|approval_status|refund_amount|refund_credit_note_id|total_amount|line_count)$'
    and not (key = 'total' and p_kind = 'credit_note') limit 1;
  if v_key is not null then
    raise exception '"%" follows from the rest of the document.', v_key using errcode = '22023';
  elsif k.kind not in ('delivery_note', 'sales_return', 'payment_run', 'goods_receipt') and coalesce(p_document ->> 'contact_id', '') = ''
    and (p_document ->> 'id' is null or p_document ? 'contact_id') then
    raise exception '% is required', case k.area when 'purchases' then 'Vendor' else 'Customer' end using errcode = '23514';
  elsif k.is_priced and p_lines = '[]' or k.is_priced and p_lines is null and p_document ->> 'id' is null and p_kind <> 'credit_note' then
    raise exception 'At least one line is required' using errcode = '23514';
  end if;
  -- A credit without lines is an amount alone.
  if p_kind = 'credit_note' and p_lines is null and v_document ? 'total' then
    if coalesce((v_document ->> 'total')::numeric, 0) <= 0 then
      raise exception 'Total must be greater than zero' using errcode = '23514';
    end if;
    v_document := v_document || jsonb_build_object('subtotal', v_document -> 'total');
  end if;
  if p_lines is not null then
    select coalesce(jsonb_agg(line - '{received_cost,accrued_cost,quantity_received,shipped_quantity}'::text[] order by n), '[]') into v_lines
    from jsonb_array_elements(p_lines) with ordinality l (line, n);
  end if;
  v_id := app.save_document(p_company_id, p_kind, v_document, v_lines);
  if p_status is not null then
    perform app.require_step(p_company_id, p_kind, p_status);
    perform app.move_document(p_kind, v_id, p_status, p_details);
  end if;
  return app.document_row(p_kind, v_id);
end $$;

select app.offer('public.ledgra_save_document(uuid,text,jsonb,jsonb,text,jsonb)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
