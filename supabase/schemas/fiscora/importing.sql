-- Writes records of one kind (accounts, contacts, items, invoices, bills, journals, opening). Each is written
-- whole or not at all, and one that fails holds up none of the others. The answer has an object for each:
-- {} for what was written, else with "skipped" or "failed" and the reason.
create or replace function public.ledgra_import_records(p_company_id uuid, p_kind text, p_records jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_right constant text := '{"accounts": "accounting.edit", "contacts": "sales.edit", "items": "sales.edit", "invoices": "sales.post",
    "bills": "purchases.post", "journals": "accounting.post", "opening": "accounting.post"}'::jsonb ->> p_kind;
  v_record jsonb;
  v_skipped text;
  v_outcomes jsonb[] := '{}';
begin
  if v_right is null then raise exception 'There is no import of "%".', p_kind using errcode = '22023'; end if;
  perform app.require_finance(p_company_id, v_right);
  if jsonb_array_length(p_records) > 1000 then
    raise exception 'At most 1,000 records are imported at a time.' using errcode = '22023';
  end if;
  perform app.lock_books(p_company_id);
  for v_record in select value from jsonb_array_elements(p_records) loop
    begin
      v_skipped := case
        when p_kind in ('invoices', 'bills') then app.import_document(p_company_id, rtrim(p_kind, 's'), v_record)
        when p_kind in ('journals', 'opening') then app.import_entry(p_company_id, p_kind, v_record)
        else app.import_record(p_company_id, p_kind, v_record) end;
      v_outcomes := v_outcomes || case when v_skipped is null then '{}'::jsonb else jsonb_build_object('skipped', v_skipped) end;
    exception when others then
      v_outcomes := v_outcomes || jsonb_build_object('failed', sqlerrm);
    end;
  end loop;
  return to_jsonb(v_outcomes);
end $$;
select app.offer('public.ledgra_import_records(uuid,text,jsonb)', 'authenticated');

-- Writes an invoice or a bill as another program had it. Its amounts stay as they were: that program may have
-- rounded them in another way. Gives the reason where it is passed over.
create or replace function app.import_document(p_company_id uuid, p_kind text, p_document jsonb) returns text
language plpgsql security definer set search_path = '' as $$
declare
  k record;
  d record;
  v_base text;
  v_rate numeric;
  v_is_there boolean;
  v_row jsonb;
  v_id uuid;
begin
  select m.*, n.table_name, n.column_name into strict k
  from app.document_kinds m join app.numbered n on n.sequence_type = m.kind where m.kind = p_kind;
  select * into d from jsonb_to_record(p_document) d (import_key text, number text, contact_id uuid, status text, issue_date date,
    due_date date, currency text, subtotal numeric, tax_total numeric, total numeric, amount_paid numeric, notes text, lines jsonb);
  execute format('select exists (select from public.%1$I where company_id = $1 and (import_key = $2
      or %2$I = $3 and (%3$L = ''invoice'' or contact_id is not distinct from $4)))', k.table_name, k.column_name, p_kind)
  into v_is_there using p_company_id, d.import_key, d.number, d.contact_id;
  if v_is_there then return p_kind || ' already exists'; end if;

  select base_currency into strict v_base from public.ledgra_companies where id = p_company_id;
  if d.currency <> v_base then
    v_rate := app.exchange_rate(p_company_id, d.currency, d.issue_date);
    if v_rate is null and d.status not in ('draft', 'void') then
      raise exception 'no exchange rate for % on % is known. Add one under Multi-currency, then import the file again.',
        d.currency, d.issue_date using errcode = '23514';
    end if;
  end if;
  if d.subtotal + d.tax_total <> d.total or d.subtotal <> (select coalesce(sum((l ->> 'amount')::numeric), 0) from jsonb_array_elements(d.lines) l) then
    raise exception 'its lines don''t come to its total.' using errcode = '23514';
  end if;

  v_row := jsonb_build_object('company_id', p_company_id, 'import_key', d.import_key, 'contact_id', d.contact_id, 'status', d.status,
    'issue_date', d.issue_date, 'due_date', d.due_date, 'currency', d.currency, 'exchange_rate', v_rate, 'notes', d.notes,
    'subtotal', d.subtotal, 'tax_total', d.tax_total, 'total', d.total,
    k.column_name, coalesce(nullif(d.number, ''), app.next_number(p_company_id, p_kind, k.prefix)));
  if d.status <> 'draft' then
    v_row := v_row || jsonb_build_object('amount_paid', d.amount_paid, 'paid_before', d.amount_paid);
  end if;
  v_id := app.write_row(k.table_name, v_row);
  execute format('insert into public.%I (company_id, %I, position, description, quantity, unit_price, amount, tax_amount, account_id)
    select $1, $2, n - 1, l.description, l.quantity, l.unit_price, l.amount, l.tax_amount, l.account_id
    from jsonb_array_elements($3) with ordinality x (line, n)
    cross join lateral jsonb_to_record(x.line) l (description text, quantity numeric, unit_price numeric, amount numeric,
      tax_amount numeric, account_id uuid)', k.lines_table, k.parent_column) using p_company_id, v_id, d.lines;
  -- Who was known as a supplier alone buys too, and the other way round.
  update public.ledgra_contacts set contact_type = 'both' where id = d.contact_id and company_id = p_company_id
    and contact_type = case p_kind when 'invoice' then 'vendor' else 'customer' end;
  return null;
end $$;
