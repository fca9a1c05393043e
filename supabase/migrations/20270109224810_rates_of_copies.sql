-- Which rate took the place of another one, and since when.
create table app.replaced_tax_rates (
  rate_id uuid primary key references public.ledgra_tax_rates (id) on delete cascade,
  next_id uuid not null references public.ledgra_tax_rates (id) on delete cascade,
  replaced_on date not null default current_date
);
create index on app.replaced_tax_rates (next_id);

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
  -- A credit is for what was taxed then.
  if p_kind in ('invoice', 'bill', 'estimate', 'sales_order', 'purchase_order') and v_lines <> '[]' then
    v_lines := app.with_rates_of_day(p_company_id, v_lines, coalesce(p_document ->> 'issue_date', p_document ->> 'order_date', current_date::text)::date);
  end if;
  v_id := app.save_document(p_company_id, p_kind, v_document, v_lines);
  if p_status is not null then
    perform app.require_step(p_company_id, p_kind, p_status);
    perform app.move_document(p_kind, v_id, p_status, p_details);
  end if;
  return app.document_row(p_kind, v_id);
end $$;

select app.offer('public.ledgra_save_document(uuid,text,jsonb,jsonb,text,jsonb)', 'authenticated');

create or replace function app.replace_used_rate() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_new public.ledgra_tax_rates := new;
begin
  if pg_trigger_depth() > 1 or not exists (
    select from public.ledgra_invoice_lines where tax_rate_id = new.id
    union all select from public.ledgra_bill_lines where tax_rate_id = new.id
    union all select from public.ledgra_credit_note_lines where tax_rate_id = new.id
    union all select from public.ledgra_estimate_lines where tax_rate_id = new.id
    union all select from public.ledgra_sales_order_lines where tax_rate_id = new.id
    union all select from public.ledgra_purchase_order_lines where tax_rate_id = new.id
    union all select from public.ledgra_journal_lines where tax_rate_id = new.id
    union all select from public.ledgra_bank_transactions where tax_rate_id = new.id)
  then
    return null;
  end if;
  update public.ledgra_tax_rates set name = old.name, rate = old.rate, is_compound = old.is_compound, is_default = false, is_active = false where id = new.id;
  v_new.id := gen_random_uuid();
  v_new.created_at := clock_timestamp();
  insert into public.ledgra_tax_rates select v_new.*;
  update app.replaced_tax_rates set next_id = v_new.id where next_id = new.id;
  insert into app.replaced_tax_rates (rate_id, next_id) values (new.id, v_new.id);
  update public.ledgra_items set tax_rate_id = v_new.id where tax_rate_id = new.id;
  update public.ledgra_items set purchase_tax_rate_id = v_new.id where purchase_tax_rate_id = new.id;
  -- What will be written by itself, or by a rule, names its rate in its lines.
  update public.ledgra_recurring_schedules set template_data = replace(template_data::text, new.id::text, v_new.id::text)::jsonb
  where company_id = new.company_id and template_data::text like '%' || new.id || '%';
  update public.ledgra_recurring_journals set lines = replace(lines::text, new.id::text, v_new.id::text)::jsonb
  where company_id = new.company_id and lines::text like '%' || new.id || '%';
  update public.ledgra_bank_rules set actions = replace(actions::text, new.id::text, v_new.id::text)::jsonb
  where company_id = new.company_id and actions::text like '%' || new.id || '%';
  return null;
end $$;

create or replace function app.with_rates_of_day(p_company_id uuid, p_lines jsonb, p_day date) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_agg(line || case when r.next_id is not null then jsonb_build_object('tax_rate_id', r.next_id) else '{}' end order by n)
  from jsonb_array_elements(p_lines) with ordinality l (line, n)
  left join (
    select r.rate_id, r.next_id from app.replaced_tax_rates r join public.ledgra_tax_rates t on t.id = r.next_id
    where t.company_id = p_company_id and t.is_active and r.replaced_on <= p_day
  ) r on r.rate_id::text = line ->> 'tax_rate_id' and line ->> 'id' is null
$$;
set check_function_bodies = on;
-- End of the functions.
