-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.record_name(p_type text, p_record jsonb) returns text
language sql immutable set search_path = '' as $$
  select coalesce(p_record ->> 'name', p_record ->> (p_type || '_number'), p_record ->> 'account_name',
    p_record ->> 'run_number', p_record ->> 'email', p_record ->> 'description')
$$;

create or replace function app.log_finance_added() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.log_finance(
    company_id, tg_argv[0], case when count(*) = 1 then min(added ->> 'id') end, 'created',
    case when count(*) = 1 then jsonb_strip_nulls(jsonb_build_object('name', min(app.record_name(tg_argv[0], added))))
      else jsonb_build_object('count', count(*)) end,
    tg_argv[1])
  from (
    select coalesce(r ->> 'company_id', r ->> 'id')::uuid as company_id, r as added
    from (select to_jsonb(rows) as r from rows) rows
  ) rows group by company_id;
  return null;
end $$;

create or replace function app.log_finance_changed() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_old jsonb := to_jsonb(old);
  v_new jsonb := case when tg_op = 'UPDATE' then to_jsonb(new) end;
  v_company constant uuid := coalesce(v_old ->> 'company_id', v_old ->> 'id');
  v_id constant text := v_old ->> 'id';
  v_untold constant text[] := tg_argv[2]::text[] || '{created_at,updated_at}'::text[];
  v_changes jsonb;
begin
  if tg_op = 'DELETE' then
    v_changes := jsonb_build_object('before', jsonb_strip_nulls(v_old - v_untold));
  else
    select jsonb_build_object('before', jsonb_object_agg(key, v_old -> key), 'after', jsonb_object_agg(key, value))
    into v_changes from jsonb_each(v_new - v_untold) where value is distinct from v_old -> key having count(*) > 0;
    if v_changes is null then return null; end if;
  end if;
  v_changes := v_changes || jsonb_strip_nulls(jsonb_build_object('name', app.record_name(tg_argv[0], v_old)));
  perform app.log_finance(
    v_company, tg_argv[0], v_id, case tg_op when 'DELETE' then 'deleted' else 'updated' end, v_changes, tg_argv[1]);
  return null;
end $$;

create or replace function app.move_document(p_kind text, p_id uuid, p_status text, p_details jsonb default '{}') returns void
language plpgsql security definer set search_path = '' as $$
declare
  d jsonb := app.take_document(p_kind, p_id);
  v_company constant uuid := d ->> 'company_id';
  v_from constant text := d ->> 'status';
  v_due constant numeric := d ->> 'amount_due';
  v_today constant date := (now() at time zone 'utc')::date;
  v jsonb := '{}';
  v_note uuid;
  v_parts jsonb;
begin
  if v_from = p_status then return; end if;
  if p_status = 'void' and p_kind <> 'payment_run' then
    if coalesce((d ->> 'amount_paid')::numeric, 0) + coalesce((d ->> 'amount_applied')::numeric, 0) + coalesce((d ->> 'amount_refunded')::numeric, 0) > 0 then
      raise exception '% is paid or used in part. Take that back first.', d ->> 'number' using errcode = 'PT409';
    end if;
    if p_kind = 'invoice' then perform app.refuse_credited(p_id); end if;
    if d ->> 'journal_entry_id' is not null then
      perform app.reverse_entry((d ->> 'journal_entry_id')::uuid, (p_details ->> 'date')::date, p_details ->> 'reason');
    end if;
  end if;

  case p_kind || ' ' || p_status
  when 'invoice sent' then
    if v_from = 'draft' then v := jsonb_build_object('journal_entry_id', app.post_invoice(p_id), 'sent_at', now()); end if;
  when 'invoice paid' then
    if v_from = 'draft' then perform app.move_document(p_kind, p_id, 'sent'); end if;
    if v_due > app.smallest_amount(d ->> 'currency') then
      perform app.record_payment('invoice', p_id, jsonb_build_object('amount', v_due, 'payment_date', v_today, 'payment_method', 'manual',
        'reference', 'Marked paid') || p_details);
      return;
    end if;
    v := jsonb_build_object('paid_at', now());
  when 'bill awaiting_payment' then
    if v_from = 'draft' then v := jsonb_build_object('journal_entry_id', app.post_bill(p_id)); end if;
  when 'credit_note open' then
    if v_from = 'draft' then v := jsonb_build_object('journal_entry_id', app.post_credit_note(p_id)); end if;
  when 'retainer open', 'vendor_credit open' then
    if v_from = 'draft' then
      v := jsonb_build_object('journal_entry_id', app.post_parts(v_company, jsonb_build_object('date', d ->> 'issue_date',
          'description', case p_kind when 'retainer' then 'Retainer ' else 'Vendor credit ' end || (d ->> 'number'), 'reference', d ->> 'number',
          'source_type', p_kind, 'source_id', p_id, 'currency', d ->> 'currency', 'exchange_rate', d -> 'exchange_rate', 'contact_id', d -> 'contact_id'),
        app.part(p_kind, 'credit', (d ->> 'amount')::numeric) || app.part(p_kind, case p_kind when 'retainer' then 'money' else 'cost' end,
          (d ->> 'amount')::numeric, jsonb_build_object('account_id', coalesce(app.money_account(v_company, p_details), (d ->> 'account_id')::uuid)))));
    end if;
  when 'delivery_note shipped' then
    v := jsonb_build_object('journal_entry_id', app.ship_delivery_note(p_id), 'ship_date', coalesce((d ->> 'ship_date')::date, v_today));
  when 'delivery_note delivered' then
    v := jsonb_build_object('delivered_date', v_today);
  when 'goods_receipt posted' then
    v := jsonb_build_object('journal_entry_id', app.post_goods_receipt(p_id), 'posted_at', now());
  when 'goods_receipt cancelled' then
    if v_from = 'posted' then perform app.post_goods_receipt(p_id, -1); end if;
  when 'sales_return received' then
    v := jsonb_build_object('journal_entry_id', app.receive_return(p_id), 'received_at', now());
  when 'purchase_order cancelled' then
    if exists (select from public.ledgra_purchase_order_lines l, app.unbilled_goods(l.id) u where l.po_id = p_id and u.quantity < 0) then
      raise exception 'Goods of this order are billed and still to come. Void the bill first.' using errcode = 'PT409';
    end if;
  when 'sales_return refunded' then
    if exists (select from public.ledgra_invoices where id = (d ->> 'original_invoice_id')::uuid and status in ('void', 'cancelled')) then
      raise exception 'The invoice of this return is void, so nothing was paid for the goods.' using errcode = 'PT409';
    end if;
    if d ->> 'refund_method' = 'credit_note' then
      v_note := app.save_document(v_company, 'credit_note', jsonb_build_object('contact_id', d -> 'contact_id', 'invoice_id', d -> 'original_invoice_id',
        'reason', trim(format('RMA %s: %s', d ->> 'number', d ->> 'reason')), 'currency', d -> 'currency', 'exchange_rate', d -> 'exchange_rate'),
        app.returned_lines(p_id));
      v := jsonb_build_object('refund_credit_note_id', v_note);
    else
      v_parts := app.sales_parts('return_repaid', 'Return ' || (d ->> 'number'), app.returned_lines(p_id), 0, 0);
      perform app.post_parts(v_company, jsonb_build_object('date', v_today, 'description', 'Refund of return ' || (d ->> 'number'),
          'reference', d ->> 'number', 'source_type', 'sales_return', 'source_id', p_id, 'source_step', 'refunded', 'currency', d -> 'currency',
          'exchange_rate', d -> 'exchange_rate', 'contact_id', d -> 'contact_id'),
        v_parts || app.part('return_repaid', 'money', (select sum((p ->> 'amount')::numeric) from jsonb_array_elements(v_parts) p),
          jsonb_build_object('account_id', app.money_account(v_company, p_details))));
    end if;
  when 'payment_run processed' then
    v := jsonb_build_object('journal_entry_id', app.process_payment_run(p_id), 'processed_at', now());
  when 'payment_run void' then
    perform app.unpay((d ->> 'journal_entry_id')::uuid, p_details ->> 'reason');
    delete from public.ledgra_bill_payments where payment_run_id = p_id;
    perform app.settle('bill', bill_id) from public.ledgra_payment_run_lines where run_id = p_id;
  else null;
  end case;
  perform app.write_row((select table_name from app.numbered where sequence_type = p_kind), v || jsonb_build_object('id', p_id, 'status', p_status));
end $$;

create or replace function public.ledgra_dashboard_summaries(p_company_id uuid, p_today date default (now() at time zone 'utc')::date)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  v_month constant date := date_trunc('month', p_today);
begin
  perform app.require_reports(p_company_id);
  return (
    with digits as (select app.booked_digits(base_currency) as n from public.ledgra_companies where id = p_company_id),
    invoices as (
      select status, currency, issue_date, total, amount_due, round(total / coalesce(exchange_rate, 1), n) as base,
        round((total - tax_total) / coalesce(exchange_rate, 1), n) as base_net,
        round((amount_paid + amount_due) / coalesce(exchange_rate, 1), n) - round(amount_paid / coalesce(exchange_rate, 1), n) as base_due,
        status in ('sent', 'viewed', 'partial', 'overdue', 'paid') as is_issued,
        status in ('sent', 'viewed', 'partial', 'overdue') as is_open, due_date < p_today as is_late
      from public.ledgra_invoices, digits where company_id = p_company_id
    ), bills as (
      select status, currency, total, amount_due, round(total / coalesce(exchange_rate, 1), n) as base,
        round((amount_paid + amount_due) / coalesce(exchange_rate, 1), n) - round(amount_paid / coalesce(exchange_rate, 1), n) as base_due,
        status not in ('draft', 'void', 'voided', 'cancelled') as is_billed,
        status in ('awaiting_payment', 'partial', 'overdue') as is_open, due_date < p_today as is_late
      from public.ledgra_bills, digits where company_id = p_company_id
    ), expenses as (
      select status, currency, amount, round(amount / coalesce(exchange_rate, 1), n) as base, status in ('approved', 'reimbursed') as is_counted
      from public.ledgra_expenses, digits where company_id = p_company_id
    )
    select jsonb_build_object(
      'invoices', (
        select jsonb_build_object(
          'totalBase', coalesce(sum(base) filter (where is_issued), 0),
          'outstandingBase', coalesce(sum(base_due) filter (where is_open), 0),
          'overdueBase', coalesce(sum(base_due) filter (where is_open and is_late), 0),
          'draftCount', count(*) filter (where status = 'draft'), 'count', count(*),
          'thisMonthBase', coalesce(sum(base_net) filter (
            where is_issued and issue_date >= v_month and issue_date < v_month + interval '1 month'), 0),
          'lastMonthBase', coalesce(sum(base_net) filter (
            where is_issued and issue_date < v_month and issue_date >= v_month - interval '1 month'), 0),
          'totalByCurrency', (select coalesce(jsonb_object_agg(currency, sum), '{}') from (
            select currency, sum(total) from invoices where is_issued group by 1) c),
          'outstandingByCurrency', (select coalesce(jsonb_object_agg(currency, sum), '{}') from (
            select currency, sum(amount_due) from invoices where is_open group by 1) c),
          'overdueByCurrency', (select coalesce(jsonb_object_agg(currency, sum), '{}') from (
            select currency, sum(amount_due) from invoices where is_open and is_late group by 1) c))
        from invoices),
      'bills', (
        select jsonb_build_object(
          'totalBase', coalesce(sum(base) filter (where is_billed), 0),
          'outstandingBase', coalesce(sum(base_due) filter (where is_open), 0),
          'overdueBase', coalesce(sum(base_due) filter (where is_open and is_late), 0),
          'count', count(*), 'billCount', count(*) filter (where is_billed),
          'totalByCurrency', (select coalesce(jsonb_object_agg(currency, sum), '{}') from (
            select currency, sum(total) from bills where is_billed group by 1) c),
          'outstandingByCurrency', (select coalesce(jsonb_object_agg(currency, sum), '{}') from (
            select currency, sum(amount_due) from bills where is_open group by 1) c),
          'overdueByCurrency', (select coalesce(jsonb_object_agg(currency, sum), '{}') from (
            select currency, sum(amount_due) from bills where is_open and is_late group by 1) c))
        from bills),
      'expenses', (
        select jsonb_build_object(
          'totalBase', coalesce(sum(base) filter (where is_counted), 0),
          'pending', count(*) filter (where status = 'pending'), 'count', count(*) filter (where is_counted),
          'totalByCurrency', (select coalesce(jsonb_object_agg(currency, sum), '{}') from (
            select currency, sum(amount) from expenses where is_counted group by 1) c))
        from expenses)));
end $$;

select app.offer('public.ledgra_dashboard_summaries(uuid,date)', 'authenticated');

create or replace function public.ledgra_merge_settings(p_company_id uuid, p_patch jsonb) returns public.ledgra_companies
language plpgsql security definer set search_path = '' as $$
declare
  v_before constant uuid := app.posting_account(p_company_id, 'inventory');
  v_settings constant jsonb := (select settings from public.ledgra_companies where id = p_company_id);
  v_company public.ledgra_companies;
begin
  perform app.require_finance(p_company_id, 'settings.edit');
  update public.ledgra_companies c set settings = (
    select coalesce(jsonb_object_agg(key, value), '{}') from jsonb_each(c.settings || p_patch)
    where value <> 'null' or not p_patch ? key)
  where id = p_company_id returning * into v_company;
  if v_before is distinct from app.posting_account(p_company_id, 'inventory') and exists (
    select from public.ledgra_stock_locations l join public.ledgra_items i on i.id = l.item_id
    where l.company_id = p_company_id and l.value <> 0 and i.inventory_account_id is null)
  then
    raise exception 'Stock is booked on "%". Choose that account on the items in stock before another becomes the default.',
      (select name from public.ledgra_accounts where id = v_before) using errcode = 'PT409';
  end if;
  perform app.log_finance(p_company_id, 'settings', p_company_id::text, 'updated',
    jsonb_build_object('keys', (select jsonb_agg(key) from jsonb_object_keys(p_patch) key))
      || app.changed_settings(v_settings, v_company.settings));
  return v_company;
end $$;

select app.offer('public.ledgra_merge_settings(uuid,jsonb)', 'authenticated');

create or replace function public.ledgra_take_back_credit(p_use_id uuid, p_reason text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_credit_uses;
  v_kind text;
  v_credit uuid;
  v_target text;
  v_document uuid;
  c jsonb;
  d jsonb;
  v_used numeric;
begin
  select * into v from public.ledgra_credit_uses where id = p_use_id;
  perform app.require_finance(v.company_id, case when v.vendor_credit_id is null then 'sales.post' else 'purchases.post' end);
  v_kind := case when v.vendor_credit_id is not null then 'vendor_credit' when v.retainer_id is not null then 'retainer' else 'credit_note' end;
  v_credit := coalesce(v.vendor_credit_id, v.retainer_id, v.credit_note_id);
  v_target := case when v.invoice_id is not null then 'invoice' when v.bill_id is not null then 'bill' end;
  v_document := coalesce(v.invoice_id, v.bill_id);
  c := app.take_document(v_kind, v_credit);
  if v_target is not null then d := app.take_document(v_target, v_document); end if;
  if v.journal_entry_id is not null then perform app.unpay(v.journal_entry_id, p_reason); end if;
  delete from public.ledgra_credit_uses where id = p_use_id;
  perform app.settle_credit(v_kind, v_credit);
  v_used := (c ->> 'amount_applied')::numeric + coalesce((c ->> 'amount_refunded')::numeric, 0);
  perform app.even_out(c, app.control_account(v_kind, c), v.journal_entry_id, v_used, v_used - v.amount);
  if v_target is not null then
    perform app.settle(v_target, v_document);
    perform app.even_out(d, app.control_account(v_target, d), v.journal_entry_id, (d ->> 'amount_paid')::numeric,
      (app.document_row(v_target, v_document) ->> 'amount_paid')::numeric);
  end if;
end $$;

select app.offer('public.ledgra_take_back_credit(uuid,text)', 'authenticated');

create or replace function public.ledgra_invite_member(
  p_company_id uuid, p_email text, p_role text default null, p_role_id uuid default null
) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_email constant text := lower(trim(p_email));
  v_workspace constant uuid := (select workspace_id from public.ledgra_companies where id = p_company_id);
  v_letter jsonb;
begin
  perform app.require_finance(p_company_id, 'admin');
  v_letter := public.invite_to_workspace(v_workspace, v_email, coalesce((
    select role from public.workspace_invitations
    where workspace_id = v_workspace and email = v_email and accepted_at is null and expires_at > now()), 'guest'));
  insert into public.ledgra_members as m (company_id, email, role, role_id) values (p_company_id, v_email, p_role, p_role_id)
  on conflict (company_id, email) do update set role = excluded.role, role_id = excluded.role_id;
  return v_letter || jsonb_build_object('company', (select name from public.ledgra_companies where id = p_company_id));
end $$;

select app.offer('public.ledgra_invite_member(uuid,text,text,uuid)', 'authenticated');

create or replace function app.unpay(p_entry_id uuid, p_reason text) returns void
language sql security definer set search_path = '' as $$
  select app.reverse_entry(e.id, case when app.closed_because(e.company_id, e.date, (
    select array_agg(account_id) from public.ledgra_journal_lines where journal_entry_id = e.id)) is null then e.date end, p_reason)
  from public.ledgra_journal_entries e where e.id = p_entry_id
$$;

create or replace function public.ledgra_delete_payment(p_kind text, p_payment_id uuid, p_reason text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  d jsonb;
begin
  if p_kind = 'bill' then
    select company_id, bill_id as document_id, journal_entry_id, payment_run_id into v from public.ledgra_bill_payments where id = p_payment_id;
  else
    select company_id, invoice_id as document_id, journal_entry_id, null::uuid as payment_run_id into v from public.ledgra_invoice_payments where id = p_payment_id;
  end if;
  perform app.require_finance(v.company_id, case p_kind when 'bill' then 'purchases.post' else 'sales.post' end);
  if exists (select from public.ledgra_journal_entries where id = v.journal_entry_id and source_type = 'bank_txn') then
    raise exception 'This was paid by a line of the bank. Take that line back under Transactions, and the payment goes with it.'
      using errcode = 'PT409';
  elsif v.payment_run_id is not null then
    raise exception 'This was paid in a payment run. Void the run instead.' using errcode = 'PT409';
  end if;
  d := app.take_document(p_kind, v.document_id);
  if v.journal_entry_id is not null then perform app.unpay(v.journal_entry_id, p_reason); end if;
  if p_kind = 'bill' then delete from public.ledgra_bill_payments where id = p_payment_id;
  else delete from public.ledgra_invoice_payments where id = p_payment_id; end if;
  perform app.settle(p_kind, v.document_id);
  perform app.even_out(d, app.control_account(p_kind, d), v.journal_entry_id, (d ->> 'amount_paid')::numeric,
    (app.document_row(p_kind, v.document_id) ->> 'amount_paid')::numeric);
end $$;

select app.offer('public.ledgra_delete_payment(text,uuid,text)', 'authenticated');

create or replace function app.changed_settings(p_before jsonb, p_after jsonb) returns jsonb
language sql immutable set search_path = '' as $$
  with parts as (
    select side, concat_ws('.', key, part) as name, coalesce(inner_value, value) as value
    from (values ('before', p_before), ('after', p_after)) sides (side, settings)
    cross join lateral jsonb_each(coalesce(settings, '{}'))
    left join lateral jsonb_each(case jsonb_typeof(value) when 'object' then value end) inside (part, inner_value) on true
  ), changed as (
    select name, min(value::text) filter (where side = 'before')::jsonb as old, min(value::text) filter (where side = 'after')::jsonb as new
    from parts group by name
  )
  select jsonb_build_object('before', coalesce(jsonb_object_agg(name, old), '{}'), 'after', coalesce(jsonb_object_agg(name, new), '{}'))
  from changed where old is distinct from new
$$;

create or replace function public.ledgra_save_admin_settings(p_company_id uuid, p_key text, p_value jsonb, p_secrets jsonb default '{}')
returns void language plpgsql security definer set search_path = '' as $$
declare
  v_before constant jsonb := (select value from public.ledgra_admin_settings where company_id = p_company_id and key = p_key);
begin
  perform app.require_finance(p_company_id, 'admin');
  insert into public.ledgra_admin_settings as s (company_id, key, value, secrets)
  values (p_company_id, p_key, p_value, jsonb_strip_nulls(p_secrets))
  on conflict (company_id, key) do update
    set value = excluded.value, secrets = jsonb_strip_nulls(s.secrets || p_secrets);
  perform app.log_finance(p_company_id, 'settings', p_company_id::text, 'updated',
    jsonb_build_object('keys', jsonb_build_array(p_key)) || app.changed_settings(v_before, p_value), 'access');
end $$;

select app.offer('public.ledgra_save_admin_settings(uuid,text,jsonb,jsonb)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
