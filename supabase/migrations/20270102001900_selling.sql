-- Selling, from the paper that a customer gets to the money that comes in: papers written out, invoices that
-- make themselves, reminders, statements and commissions.

-- ---------------------------------------------------------------- a paper and all it says

-- Everything that a document says on paper. src/lib/trade/papers/buildTradePaper.ts writes it out. A "receipt"
-- is the paper of a customer's payment.
create function public.ledgra_paper(p_kind text, p_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  k app.document_kinds;
  v_document jsonb;
  v_lines jsonb;
  v_invoice public.ledgra_invoices;
  v_company uuid;
begin
  if p_kind = 'receipt' then
    select to_jsonb(p) || jsonb_build_object('currency', i.currency, 'contact_id', i.contact_id, 'receipt_number', 'RCT-' || upper(left(p.id::text, 8)))
    into v_document
    from public.ledgra_invoice_payments p join public.ledgra_invoices i on i.id = p.invoice_id where p.id = p_id;
    k.area := 'sales';
  else
    select * into k from app.document_kinds where kind = p_kind;
    if k.kind is null then raise exception 'There are no documents called "%".', p_kind using errcode = '22023'; end if;
    v_document := app.document_row(p_kind, p_id);
  end if;
  v_company := v_document ->> 'company_id';
  -- The backend itself writes papers for people outside.
  if auth.uid() is not null then perform app.require_finance(v_company, k.area || '.view'); end if;
  if v_document is null then return null; end if;
  if k.lines_table is not null then
    execute format('select jsonb_agg(l order by position) from public.%I l where %I = $1', k.lines_table, k.parent_column) into v_lines using p_id;
  end if;
  -- What an import noted on an older document is for the house.
  if v_document ->> 'paid_before' is not null then v_document := v_document - 'notes'; end if;
  select * into v_invoice from public.ledgra_invoices where id = (v_document ->> 'invoice_id')::uuid;
  return jsonb_build_object(
    'document', v_document,
    'lines', coalesce(v_lines, '[]'),
    'company', (select to_jsonb(c) from public.ledgra_companies c where id = v_company),
    'contact', (select to_jsonb(c) from public.ledgra_contacts c where id = (v_document ->> 'contact_id')::uuid),
    'template', (select template_data from public.ledgra_invoice_templates where id = (v_document ->> 'template_id')::uuid),
    'order_number', (select order_number from public.ledgra_sales_orders where id = (v_document ->> 'sales_order_id')::uuid),
    'invoice', case when v_invoice.id is not null then jsonb_build_object('invoice_number', v_invoice.invoice_number,
      'total', v_invoice.total, 'amount_due', v_invoice.amount_due) end,
    'account_name', (select name from public.ledgra_accounts where id = (v_document ->> 'account_id')::uuid));
end $$;
select app.offer('public.ledgra_paper(text, uuid)', 'authenticated');

-- Whether an invoice may be mailed by the caller, and posted with it: refuses with the reason. What it tries
-- is undone again, so that nothing is posted for a letter that then can't be sent.
create function public.ledgra_try_sending(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_invoices;
begin
  select * into v from public.ledgra_invoices where id = p_id;
  perform app.require_finance(v.company_id, 'sales.edit');
  if v.status in ('void', 'cancelled') then
    raise exception 'This invoice is %.', replace(v.status, 'void', 'voided') using errcode = 'PT409';
  elsif v.status = 'draft' then
    perform app.require_step(v.company_id, 'invoice', 'sent');
    begin
      perform app.move_document('invoice', p_id, 'sent');
      set constraints all immediate;
      raise exception 'It can be posted.' using errcode = 'PT299';
    exception when sqlstate 'PT299' then null;
    end;
  end if;
end $$;
select app.offer('public.ledgra_try_sending(uuid)', 'authenticated');

-- ---------------------------------------------------------------- a contact and their papers

-- The latest papers of a contact, whatever their kind, as far as the caller may read them.
create function public.ledgra_contact_papers(p_contact_id uuid)
returns table (kind text, id uuid, number text, status text, date date, due date, currency text, total numeric, open numeric)
language sql stable set search_path = '' as $$
  select * from (
    select 'invoice', id, invoice_number, status, issue_date, due_date, currency, total, amount_due from public.ledgra_invoices where contact_id = p_contact_id
    union all
    select 'estimate', id, estimate_number, status, issue_date, expiry_date, currency, total, 0 from public.ledgra_estimates where contact_id = p_contact_id
    union all
    select 'sales_order', id, order_number, status, issue_date, null, currency, total, 0 from public.ledgra_sales_orders where contact_id = p_contact_id
    union all
    select 'credit_note', id, credit_number, status, issue_date, null, currency, total, -amount_remaining from public.ledgra_credit_notes where contact_id = p_contact_id
    union all
    select 'retainer', id, retainer_number, status, issue_date, null, currency, amount, -amount_remaining from public.ledgra_retainers where contact_id = p_contact_id
    union all
    select 'bill', id, bill_number, status, issue_date, due_date, currency, total, amount_due from public.ledgra_bills where contact_id = p_contact_id
    union all
    select 'purchase_order', id, po_number, status, order_date, expected_date, currency, total, 0 from public.ledgra_purchase_orders where contact_id = p_contact_id
  ) papers (kind, id, number, status, date, due, currency, total, open)
  order by date desc, number desc limit 200
$$;
select app.offer('public.ledgra_contact_papers(uuid)', 'authenticated');

-- What each customer's invoices still come to in the company's currency, drafts included: what their credit is held against.
create function public.ledgra_customers_owe(p_company_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'sales.view');
  return (
    select coalesce(jsonb_object_agg(contact_id, owed), '{}') from (
      select contact_id, sum(round(amount_due / coalesce(exchange_rate, 1), 2)) as owed
      from public.ledgra_invoices where company_id = p_company_id and amount_due > 0 and contact_id is not null group by 1) o);
end $$;
select app.offer('public.ledgra_customers_owe(uuid)', 'authenticated');

-- What customers paid, by currency and method.
create function public.ledgra_payment_stats(p_company_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'sales.view');
  return (
    select coalesce(jsonb_agg(s), '[]') from (
      select i.currency, coalesce(lower(p.payment_method), 'other') as method, count(*) as count, sum(p.amount) as total,
        coalesce(sum(p.amount) filter (where p.payment_date >= current_date - 30), 0) as last30
      from public.ledgra_invoice_payments p join public.ledgra_invoices i on i.id = p.invoice_id
      where p.company_id = p_company_id group by 1, 2) s);
end $$;
select app.offer('public.ledgra_payment_stats(uuid)', 'authenticated');

-- ---------------------------------------------------------------- invoices that make themselves

alter table public.ledgra_recurring_schedules
  -- The day of the month it began on, to which it returns after shorter months.
  add column anchor_day integer not null default 1,
  add constraint known_frequency check (frequency in ('daily', 'weekly', 'monthly', 'quarterly', 'yearly')),
  add constraint known_status check (status in ('active', 'paused', 'ended')),
  add constraint ends_after_start check (end_date >= next_date or status = 'ended');
revoke insert, update on public.ledgra_recurring_schedules from authenticated;
grant insert (id, company_id, name, contact_id, source_type, source_id, frequency, interval_count, next_date, end_date, end_after_count,
  status, auto_send, notes, template_data) on public.ledgra_recurring_schedules to authenticated;
grant update (name, contact_id, frequency, interval_count, next_date, end_date, end_after_count, status, auto_send, notes, template_data)
  on public.ledgra_recurring_schedules to authenticated;

create function app.guard_recurring_document() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  -- What it sends is posted in its writer's name, also when nobody looks.
  if new.auto_send and auth.uid() is not null then
    perform app.require_finance(new.company_id, case new.source_type when 'bill' then 'purchases.post' else 'sales.post' end);
  end if;
  if tg_op = 'INSERT' or new.next_date <> old.next_date and new.made_count = old.made_count then
    new.anchor_day := extract(day from new.next_date);
  end if;
  return new;
end $$;
create trigger guard before insert or update on public.ledgra_recurring_schedules
  for each row execute function app.guard_recurring_document();

create function app.await_recurring_document() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('fiscora-recurring-document', jsonb_build_object('schedule_id', new.id, 'lane', new.company_id),
    new.next_date::timestamp at time zone 'utc');
  return null;
end $$;
create trigger await after insert or update of next_date, status on public.ledgra_recurring_schedules
  for each row when (new.status = 'active') execute function app.await_recurring_document();

-- Makes the next document of a schedule that is due, and moves the schedule on. An invoice that can't be
-- posted stays a draft, and the schedule says why. False where nothing was due.
create function app.run_recurring_document(p_id uuid) returns boolean language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_recurring_schedules;
  c public.ledgra_contacts;
  v_document uuid;
  v_next date;
  v_is_over boolean;
  v_error text;
begin
  perform app.lock_books(company_id) from public.ledgra_recurring_schedules where id = p_id;
  select * into v from public.ledgra_recurring_schedules
  where id = p_id and status = 'active' and next_date <= (now() at time zone 'utc')::date for update;
  if v.id is null then return false; end if;
  select * into c from public.ledgra_contacts where id = v.contact_id;
  v_document := app.save_document(v.company_id, v.source_type, jsonb_strip_nulls(jsonb_build_object(
      'contact_id', v.contact_id, 'issue_date', v.next_date, 'due_date', v.next_date + coalesce(c.payment_terms, 30),
      'currency', coalesce(v.template_data ->> 'currency', c.currency), 'notes', v.notes, 'terms', v.template_data -> 'terms',
      'created_by', v.created_by)),
    coalesce(v.template_data -> 'lines', '[]'));
  if v.auto_send then
    begin
      perform app.move_document(v.source_type, v_document, case v.source_type when 'bill' then 'awaiting_payment' else 'sent' end);
      set constraints all immediate;
      if v.source_type = 'invoice' and c.email is not null then
        perform public.schedule_work('fiscora-mail-invoice', jsonb_build_object('invoice_id', v_document), now(), v_document::text);
      end if;
    exception when check_violation or foreign_key_violation or sqlstate 'PT409' then
      v_error := 'The last one is a draft: ' || sqlerrm;
    end;
  end if;
  v_next := app.next_run_date(v.next_date, v.frequency, v.interval_count, v.anchor_day);
  v_is_over := coalesce(v_next > v.end_date, false) or coalesce(v.made_count + 1 >= v.end_after_count, false);
  update public.ledgra_recurring_schedules set made_count = made_count + 1, last_error = v_error,
    next_date = case when v_is_over then next_date else v_next end, status = case when v_is_over then 'ended' else 'active' end
  where id = p_id;
  return true;
end $$;

-- The same when its day has come. What the books refuse is written beside the schedule and tried again the next day.
create function public.ledgra_run_due_document(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
begin
  perform app.run_recurring_document(p_id);
  set constraints all immediate;
exception when check_violation or foreign_key_violation or invalid_text_representation or sqlstate 'PT409' then
  update public.ledgra_recurring_schedules set last_error = sqlerrm where id = p_id;
  perform public.schedule_work('fiscora-recurring-document', jsonb_build_object('schedule_id', p_id, 'lane', company_id),
    now() + interval '1 day', p_id || ' ' || current_date + 1)
  from public.ledgra_recurring_schedules where id = p_id;
end $$;
select app.offer('public.ledgra_run_due_document(uuid)', 'service_role');

-- Makes everything that is due in the companies whose sales the caller may post, and counts the schedules.
create function public.ledgra_run_recurring() returns integer language plpgsql security definer set search_path = '' as $$
declare
  v_id uuid;
  v_count int := 0;
begin
  for v_id in
    select id from public.ledgra_recurring_schedules
    where status = 'active' and next_date <= (now() at time zone 'utc')::date and source_type = 'invoice'
      and company_id = any (app.my_finance_companies('sales.post')) order by next_date, id limit 200
  loop
    perform public.ledgra_run_due_document(v_id);
    v_count := v_count + 1;
  end loop;
  return v_count;
end $$;
select app.offer('public.ledgra_run_recurring()', 'authenticated');

-- ---------------------------------------------------------------- reminders

-- Which reminders went out: so many days after the due date, or before it when below 0.
create table public.ledgra_payment_reminders (
  like app.finance_record including all,
  invoice_id uuid not null,
  step integer not null,
  sent_to text not null,
  unique (invoice_id, step)
);
select app.tie_finance_lines('public.ledgra_payment_reminders', 'invoice_id', 'ledgra_invoices');
select app.protect_finance('public.ledgra_payment_reminders', 'sales.view', 'sales.edit');
select app.only_read('public.ledgra_payment_reminders');

-- Takes the reminders that are due, so that nobody else sends them too. An invoice gets the last step it has
-- reached and none that it is past: one that is long overdue when reminders begin isn't reminded of four times.
create function public.ledgra_take_reminders(p_company_id uuid) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_today constant date := (now() at time zone 'utc')::date;
  v_letters jsonb;
begin
  with reached as (
    select i.*, c.name, c.email, c.customer_language, (
      select max(step) from (
        select unnest(s.reminder_days_overdue) as step union all select -unnest(s.before_due_days)) steps
      where step <= v_today - i.due_date and (step > 0) = (v_today >= i.due_date)) as step
    from public.ledgra_payment_reminder_settings s
    join public.ledgra_invoices i on i.company_id = s.company_id
    join public.ledgra_contacts c on c.id = i.contact_id
    where s.company_id = p_company_id and i.amount_due > 0 and i.status in ('sent', 'viewed', 'partial') and c.email like '%_@_%'
  ), taken as (
    insert into public.ledgra_payment_reminders (company_id, invoice_id, step, sent_to)
    select company_id, id, step, email from reached r
    where step is not null and not exists (select from public.ledgra_payment_reminders p where p.invoice_id = r.id and p.step >= r.step)
    on conflict do nothing returning id, invoice_id, step
  )
  select coalesce(jsonb_agg(jsonb_build_object('contact_id', contact_id, 'email', email, 'name', name, 'invoices', invoices)), '[]')
  into v_letters
  from (
    select r.contact_id, r.email, r.name, jsonb_agg(jsonb_build_object('reminder_id', t.id, 'number', r.invoice_number,
      'due_date', r.due_date, 'currency', r.currency, 'amount_due', r.amount_due) order by r.due_date, r.invoice_number) as invoices
    from taken t join reached r on r.id = t.invoice_id group by 1, 2, 3) letters;
  return v_letters;
end $$;
select app.offer('public.ledgra_take_reminders(uuid)', 'service_role');

create function app.await_reminders() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  -- Today's may have run already; then the next one is tomorrow's.
  perform public.schedule_work('fiscora-payment-reminders', jsonb_build_object('company_id', new.company_id),
    greatest(now(), day + interval '7 hours'), new.company_id || ' ' || day::date)
  from generate_series(current_date, current_date + 1, interval '1 day') day;
  return null;
end $$;
create trigger await after insert or update of enabled on public.ledgra_payment_reminder_settings
  for each row when (new.enabled) execute function app.await_reminders();

create function public.ledgra_may_remind(p_company_id uuid) returns void language sql stable security definer set search_path = '' as $$
  select app.require_finance(p_company_id, 'sales.edit')
$$;
select app.offer('public.ledgra_may_remind(uuid)', 'authenticated');

-- ---------------------------------------------------------------- statements

select app.number_documents('statement', 'public.ledgra_customer_statements', 'statement_number');

-- What changed a customer's account: invoices, and below 0 what was paid or credited.
create function app.customer_moves(p_contact_id uuid)
returns table (date date, sort int, what text, number text, currency text, amount numeric, invoice_id uuid)
language sql stable security definer set search_path = '' as $$
  with invoices as (
    select * from public.ledgra_invoices where contact_id = p_contact_id and status not in ('draft', 'cancelled', 'void'))
  select issue_date, 0, 'invoice', invoice_number, currency, total, id from invoices
  union all
  select issue_date, 1, 'payment', invoice_number, currency, -paid_before, id from invoices where paid_before > 0
  union all
  select p.payment_date, 1, 'payment', i.invoice_number, i.currency, -p.amount, i.id
  from public.ledgra_invoice_payments p join invoices i on i.id = p.invoice_id
  union all
  select u.date, 2, 'credit_note', i.invoice_number, i.currency, -u.amount, i.id
  from public.ledgra_credit_uses u join invoices i on i.id = u.invoice_id
$$;

-- Works out a customer's statement for a period: one for each currency in which something is owed or moved.
-- With an id, that statement is brought up to date. Gives their ids.
create function public.ledgra_make_statements(
  p_company_id uuid, p_contact_id uuid, p_from date, p_to date, p_message text default null, p_id uuid default null
) returns uuid[] language plpgsql security definer set search_path = '' as $$
declare
  v record;
  s public.ledgra_customer_statements;
  v_ids uuid[] := '{}';
  v_row jsonb;
begin
  perform app.require_finance(p_company_id, 'sales.edit');
  perform app.lock_books(p_company_id);
  if p_to < p_from then
    raise exception 'Period start must be on or before period end.' using errcode = '23514';
  elsif not exists (select from public.ledgra_contacts where id = p_contact_id and company_id = p_company_id) then
    raise exception 'Customer not found' using errcode = 'PT404';
  end if;
  if p_id is not null then
    select * into s from public.ledgra_customer_statements where id = p_id and company_id = p_company_id and contact_id = p_contact_id;
    if s.id is null then raise exception 'Statement not found' using errcode = 'PT404'; end if;
  end if;
  for v in
    with moves as (select * from app.customer_moves(p_contact_id) where date <= p_to),
    open as (select currency, invoice_id, sum(amount) as rest from moves group by 1, 2 having sum(amount) > 0),
    aged as (select o.currency, o.rest, p_to - i.due_date as late from open o join public.ledgra_invoices i on i.id = o.invoice_id),
    buckets as (
      select currency, jsonb_build_object('current', coalesce(sum(rest) filter (where late <= 0), 0),
        '30', coalesce(sum(rest) filter (where late between 1 and 30), 0), '60', coalesce(sum(rest) filter (where late between 31 and 60), 0),
        '90', coalesce(sum(rest) filter (where late between 61 and 90), 0), '120plus', coalesce(sum(rest) filter (where late > 90), 0)) as aging
      from aged group by 1),
    sums as (
      select currency, coalesce(sum(amount) filter (where date < p_from), 0) as forward,
        coalesce(sum(amount) filter (where date >= p_from and amount > 0), 0) as invoiced,
        coalesce(-sum(amount) filter (where date >= p_from and amount < 0), 0) as paid,
        sum(amount) as closing, bool_or(date >= p_from) as has_moved
      from moves group by 1)
    select sums.*, aging from sums left join buckets using (currency)
    where (has_moved or closing <> 0 or currency = s.currency) and (s.id is null or currency = s.currency)
    union all
    -- Someone without any movement gets a statement that says so.
    select coalesce(s.currency, c.currency, b.base_currency), 0, 0, 0, 0, false, null
    from public.ledgra_contacts c join public.ledgra_companies b on b.id = c.company_id
    where c.id = p_contact_id and not exists (select from moves where s.id is null or currency = s.currency)
    order by 1
  loop
    v_row := jsonb_build_object('contact_id', p_contact_id, 'company_id', p_company_id, 'period_start', p_from, 'period_end', p_to,
      'currency', v.currency, 'balance_forward', v.forward, 'total_invoiced', v.invoiced, 'total_paid', v.paid, 'closing_balance', v.closing,
      'aging', v.aging) || case when p_message is not null then jsonb_build_object('message', p_message) else '{}' end;
    v_ids := v_ids || app.write_row('ledgra_customer_statements', v_row || case when s.id is not null then jsonb_build_object('id', s.id)
      else jsonb_build_object('status', 'issued', 'statement_number', app.next_number(p_company_id, 'statement', 'ST')) end);
  end loop;
  return v_ids;
end $$;
select app.offer('public.ledgra_make_statements(uuid, uuid, date, date, text, uuid)', 'authenticated');

-- A statement as it is written out: the record, whose it is, and each movement of its period.
create function public.ledgra_statement(p_id uuid) returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  s public.ledgra_customer_statements;
begin
  select * into s from public.ledgra_customer_statements where id = p_id;
  if auth.uid() is not null then perform app.require_finance(s.company_id, 'sales.view'); end if;
  return jsonb_build_object('statement', to_jsonb(s),
    'company', (select to_jsonb(c) from public.ledgra_companies c where id = s.company_id),
    'contact', (select to_jsonb(c) from public.ledgra_contacts c where id = s.contact_id),
    'moves', (select coalesce(jsonb_agg(to_jsonb(m) order by date, sort, number collate "C"), '[]') from app.customer_moves(s.contact_id) m
      where m.currency = s.currency and m.date between s.period_start and s.period_end));
end $$;
select app.offer('public.ledgra_statement(uuid)', 'authenticated');

create function public.ledgra_mark_statement_sent(p_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.ledgra_customer_statements set status = 'sent' where id = p_id
$$;
select app.offer('public.ledgra_mark_statement_sent(uuid)', 'service_role');

-- ---------------------------------------------------------------- commissions

-- Brings the commissions of a company, or of one invoice, in line with what is paid. What was approved or paid
-- out stays as it is.
create function app.recompute_commissions(p_company_id uuid, p_invoice_id uuid default null) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_upserts int;
  v_removed int;
begin
  with due as (
    select i.id, i.company_id, i.salesperson_id, p.id as plan_id, round(i.subtotal / coalesce(i.exchange_rate, 1), 2) as base, p.rate,
      date_trunc('month', i.paid_at at time zone 'utc')::date as month
    from public.ledgra_invoices i
    join public.ledgra_salespersons s on s.id = i.salesperson_id
    join public.ledgra_commission_plans p on p.id = s.commission_plan_id and p.is_active
    where i.company_id = p_company_id and i.status = 'paid' and (p_invoice_id is null or i.id = p_invoice_id)
  )
  insert into public.ledgra_commission_entries as e (company_id, salesperson_id, commission_plan_id, invoice_id, base_amount, commission_amount, period_start)
  select company_id, salesperson_id, plan_id, id, base, round(base * rate / 100, 2), coalesce(month, date_trunc('month', now())::date) from due
  on conflict (invoice_id, salesperson_id) do update set commission_plan_id = excluded.commission_plan_id, base_amount = excluded.base_amount,
    commission_amount = excluded.commission_amount, period_start = excluded.period_start
  where e.status = 'pending';
  get diagnostics v_upserts = row_count;
  delete from public.ledgra_commission_entries e
  where company_id = p_company_id and status = 'pending' and (p_invoice_id is null or invoice_id = p_invoice_id) and not exists (
    select from public.ledgra_invoices i
    join public.ledgra_salespersons s on s.id = i.salesperson_id
    join public.ledgra_commission_plans p on p.id = s.commission_plan_id and p.is_active
    where i.id = e.invoice_id and i.status = 'paid' and i.salesperson_id = e.salesperson_id);
  get diagnostics v_removed = row_count;
  return jsonb_build_object('plans', (select count(*) from public.ledgra_commission_plans where company_id = p_company_id and is_active),
    'upserts', v_upserts, 'removed', v_removed);
end $$;

create function public.ledgra_recompute_commissions(p_company_id uuid, p_invoice_id uuid default null) returns jsonb
language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'sales.edit');
  return app.recompute_commissions(p_company_id, p_invoice_id);
end $$;
select app.offer('public.ledgra_recompute_commissions(uuid, uuid)', 'authenticated');

create function app.follow_commission() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.recompute_commissions(new.company_id, new.id);
  return null;
end $$;
create trigger follow_commission after update of status on public.ledgra_invoices for each row
  when (new.salesperson_id is not null and new.status <> old.status and 'paid' in (new.status, old.status))
  execute function app.follow_commission();
