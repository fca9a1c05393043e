-- Postings of a company go one after another: their numbers have no gaps, and a period closes only after
-- the postings under way. A function that changes other rows before it posts takes the books first.
create or replace function app.lock_books(p_company_id uuid) returns void language sql set search_path = '' as $$
  select pg_advisory_xact_lock(hashtextextended('books ' || p_company_id, 0))
$$;

create or replace function app.count_account_lines(p_account_id uuid) returns bigint
language sql stable security definer set search_path = '' as $$
  select count(*) from public.ledgra_journal_lines where account_id = p_account_id
$$;

-- Why the lines of an entry can't be posted, or null.
create or replace function app.fault_in_lines(p_entry public.ledgra_journal_entries, p_base text) returns text
language plpgsql stable security definer set search_path = '' as $$
declare
  v_currency constant text := coalesce(p_entry.currency, p_base);
  v record;
begin
  select sum(l.debit) as debit, sum(l.credit) as credit, sum(l.base_debit) as base_debit, sum(l.base_credit) as base_credit,
    (array_agg(f.fault order by l.position) filter (where f.fault is not null))[1] as fault
  into v
  from public.ledgra_journal_lines l join public.ledgra_accounts a on a.id = l.account_id
  cross join lateral (select format('Line %s: ', l.position) || case
    -- What was posted to an account before it was archived can still be taken back.
    when not a.is_active and p_entry.source_type is distinct from 'reversal' then format('"%s" is archived.', a.name)
    -- What a company begins with, and what revalues, is the sum of many.
    when a.control_type <> '' and l.contact_id is null
      and coalesce(p_entry.source_type, '') not in ('opening_balance', 'migration', 'fx_revaluation', 'reversal') then
      format('"%s" is a %s control account — pick a contact.', a.name, upper(a.control_type))
    when upper(l.currency) <> v_currency then
      format('currency %s differs from entry currency %s.', upper(l.currency), v_currency)
  end as fault) f
  where l.journal_entry_id = p_entry.id;

  return case
    when v.debit is null then 'Add at least one line before posting.'
    when v.fault is not null then v.fault
    when v.debit <> v.credit then
      format('Debits (%s) must equal credits (%s).', to_char(v.debit, 'FM999999999999990.00'), to_char(v.credit, 'FM999999999999990.00'))
    when v.base_debit <> v.base_credit or v.base_debit = 0 then
      format('Debits (%s %s) must equal credits (%s %s).', p_base, to_char(v.base_debit, 'FM999999999999990.00'),
        p_base, to_char(v.base_credit, 'FM999999999999990.00'))
  end;
end $$;

-- The entry that a record has posted for a step and that still stands.
create or replace function app.entry_of(p_company_id uuid, p_source_type text, p_source_id uuid, p_step text default '') returns uuid
language sql stable security definer set search_path = '' as $$
  select id from public.ledgra_journal_entries
  where company_id = p_company_id and source_type = p_source_type and source_id = p_source_id and source_step = p_step
    and is_posted and reversal_id is null
$$;

-- Writes an entry with its lines and posts it, all or nothing; every writer of the ledger uses this.
--
-- p_entry: date, description; and where they apply entry_number (else the next one), reference, notes,
--   source_type, source_id, source_step, currency, exchange_rate, overrides_lock, created_by.
-- p_lines: a list of account_id, debit or credit; and where they apply description, contact_id, project_id,
--   class_id, cost_center_id, location_id, tax_rate_id, tax_amount, and base_debit or base_credit where the
--   amount in the company's currency doesn't follow from the entry's rate.
--
-- A record that has posted the step already gets that entry back. Lines without an amount are left out, and
-- when none has one there is nothing to post: the answer is null.
create or replace function app.post_entry(p_company_id uuid, p_entry jsonb, p_lines jsonb, p_post boolean default true) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_journal_entries := jsonb_populate_record(null::public.ledgra_journal_entries, jsonb_strip_nulls(p_entry));
  v_base text;
  v_id uuid;
  v_number text := v.entry_number;
  v_missing bigint;
  v_lines int;
  v_rest numeric;
begin
  perform app.require_keys(p_entry, '{id,date,description,entry_number,reference,notes,source_type,source_id,source_step,'
    'currency,exchange_rate,overrides_lock,created_by}');
  if v.source_type = 'reversal' then
    raise exception 'An entry is taken back by reversing it.' using errcode = '22023';
  end if;
  perform app.lock_books(p_company_id);
  if p_post and v.source_id is not null then
    v_id := app.entry_of(p_company_id, v.source_type, v.source_id, coalesce(v.source_step, ''));
    if v_id is not null then return v_id; end if;
  end if;
  select base_currency into strict v_base from public.ledgra_companies where id = p_company_id;
  v.currency := nullif(upper(v.currency), v_base);
  if v.currency is null then v.exchange_rate := null; end if;
  for i in 2 .. 1000 loop
    exit when not app.is_numbered(p_company_id, 'journal', v_number);
    v_number := v.entry_number || '-' || i;
  end loop;

  -- A draft that is saved again.
  if v.id is not null then
    delete from public.ledgra_journal_lines where journal_entry_id = v.id and company_id = p_company_id;
  end if;
  insert into public.ledgra_journal_entries as e (id, company_id, entry_number, date, description, reference, notes,
    source_type, source_id, source_step, currency, exchange_rate, overrides_lock, created_by)
  values (coalesce(v.id, gen_random_uuid()), p_company_id, v_number, v.date, coalesce(v.description, ''), v.reference, v.notes,
    v.source_type, v.source_id, coalesce(v.source_step, ''), v.currency, v.exchange_rate, coalesce(v.overrides_lock, false),
    coalesce(v.created_by, auth.uid()))
  on conflict (id) do update set date = excluded.date, description = excluded.description, reference = excluded.reference,
    notes = excluded.notes, currency = excluded.currency, exchange_rate = excluded.exchange_rate,
    overrides_lock = excluded.overrides_lock
    where e.company_id = p_company_id
  returning id into v_id;
  if v_id is null then raise exception 'Entry not found' using errcode = 'PT404'; end if;

  perform app.require_keys(line, '{account_id,debit,credit,description,contact_id,project_id,class_id,cost_center_id,'
    'location_id,tax_rate_id,tax_amount,currency,exchange_rate,base_debit,base_credit}')
  from jsonb_array_elements(p_lines) line;
  with given as (
    select n, l.*, round(coalesce(l.debit, 0), d.digits) as dr, round(coalesce(l.credit, 0), d.digits) as cr, d.base_digits
    from jsonb_array_elements(p_lines) with ordinality lines (line, n)
    cross join lateral jsonb_populate_record(null::public.ledgra_journal_lines, line) l
    cross join (select app.booked_digits(coalesce(v.currency, v_base)) as digits, app.booked_digits(v_base) as base_digits) d
  ), converted as (
    select *,
      round(coalesce(base_debit, case when base_credit is null then dr / coalesce(v.exchange_rate, 1) end, 0), base_digits) as base_dr,
      round(coalesce(base_credit, case when base_debit is null then cr / coalesce(v.exchange_rate, 1) end, 0), base_digits) as base_cr
    from given
  ), written as (
    insert into public.ledgra_journal_lines (journal_entry_id, company_id, position, account_id, debit, credit, base_debit,
      base_credit, description, contact_id, project_id, class_id, cost_center_id, location_id, tax_rate_id, tax_amount,
      currency, exchange_rate)
    select v_id, p_company_id, n, account_id, dr, cr, base_dr, base_cr, description, contact_id, project_id, class_id,
      cost_center_id, location_id, tax_rate_id, tax_amount, currency, exchange_rate
    from converted where account_id is not null and (dr, cr, base_dr, base_cr) <> (0, 0, 0, 0)
    order by n
    returning base_debit - base_credit as rest
  )
  select (select min(n) from converted where account_id is null and (dr, cr, base_dr, base_cr) <> (0, 0, 0, 0)),
    count(*), sum(rest) into v_missing, v_lines, v_rest from written;
  if v_missing is not null then
    raise exception 'Line %: pick an account.', v_missing using errcode = '23514';
  end if;
  if v_lines = 0 and jsonb_array_length(p_lines) > 0 then
    delete from public.ledgra_journal_entries where id = v_id;
    return null;
  end if;

  -- Each converted amount can be half a cent off; what that leaves over is booked, never dropped.
  if p_post and v.currency is not null and v_rest <> 0 and abs(v_rest) <= v_lines * 0.5 * 10 ^ -app.booked_digits(v_base) then
    insert into public.ledgra_journal_lines (journal_entry_id, company_id, position, account_id, base_debit, base_credit, description)
    values (v_id, p_company_id, jsonb_array_length(p_lines) + 1, app.default_account(p_company_id, 'rounding'),
      greatest(-v_rest, 0), greatest(v_rest, 0), 'Rounding');
  end if;
  -- Posting asks for the rest: the balance, the accounts and the period.
  if p_post then update public.ledgra_journal_entries set is_posted = true where id = v_id; end if;
  return v_id;
end $$;

-- Takes a posted entry back with one that has its sides swapped, at its own rate; once, and today unless a
-- date is given.
create or replace function app.reverse_entry(
  p_entry_id uuid, p_date date default null, p_reason text default null, p_overrides_lock boolean default false
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v_old public.ledgra_journal_entries;
  v_name text;
  v_id uuid;
begin
  select * into v_old from public.ledgra_journal_entries where id = p_entry_id;
  if v_old.id is null then raise exception 'Entry not found' using errcode = 'PT404'; end if;
  perform app.lock_books(v_old.company_id);
  select * into v_old from public.ledgra_journal_entries where id = p_entry_id for update;
  v_name := coalesce(v_old.entry_number, left(v_old.id::text, 8));
  if not v_old.is_posted then
    raise exception 'Only posted entries can be reversed — delete drafts instead.' using errcode = '23514';
  elsif v_old.reversal_id is not null then
    raise exception '% is already reversed by %.', v_name,
      (select entry_number from public.ledgra_journal_entries where id = v_old.reversal_id) using errcode = 'PT409';
  elsif v_old.source_type = 'reversal' then
    raise exception '% is itself a reversal. Post the entry that it took back again instead.', v_name using errcode = 'PT409';
  end if;

  insert into public.ledgra_journal_entries (company_id, date, description, reference, notes, source_type, source_id,
    currency, exchange_rate, overrides_lock)
  values (v_old.company_id, coalesce(p_date, (now() at time zone 'utc')::date),
    concat('Reversal of ', v_name, ' — ' || nullif(trim(p_reason), '')), v_old.entry_number,
    concat('Reverses entry ', coalesce(v_old.entry_number, v_old.id::text), ': ' || nullif(v_old.description, '')),
    'reversal', v_old.id, v_old.currency, v_old.exchange_rate, p_overrides_lock)
  returning id into v_id;
  insert into public.ledgra_journal_lines (journal_entry_id, company_id, position, account_id, debit, credit, base_debit,
    base_credit, description, contact_id, project_id, class_id, cost_center_id, location_id, tax_rate_id, currency, exchange_rate)
  select v_id, company_id, position, account_id, credit, debit, base_credit, base_debit,
    concat('Reversal', ': ' || nullif(description, '')), contact_id, project_id, class_id, cost_center_id, location_id,
    tax_rate_id, currency, exchange_rate
  from public.ledgra_journal_lines where journal_entry_id = p_entry_id order by position;
  update public.ledgra_journal_entries set is_posted = true where id = v_id;
  update public.ledgra_journal_entries set reversal_id = v_id where id = p_entry_id;
  perform app.log_finance(v_old.company_id, 'journal_entry', p_entry_id::text, 'reversed',
    jsonb_strip_nulls(jsonb_build_object('number', v_old.entry_number, 'reason', nullif(trim(p_reason), ''))));
  return v_id;
end $$;

-- The day on which what was booked on another is taken back: the same one, so that whatever speaks of it is told without
-- that from now on. Where it is closed, today.
create or replace function app.open_day(p_company_id uuid, p_date date, p_account_ids uuid[] default '{}') returns date
language sql stable security definer set search_path = '' as $$
  select case when app.closed_because(p_company_id, p_date, p_account_ids) is null then p_date else (now() at time zone 'utc')::date end
$$;

-- The day on which the document of this entry became void.
create or replace function app.voided_on(p_entry_id uuid) returns date language sql stable security definer set search_path = '' as $$
  select r.date from public.ledgra_journal_entries e join public.ledgra_journal_entries r on r.id = e.reversal_id where e.id = p_entry_id
$$;

create or replace function app.day_to_take_back(p_entry_id uuid) returns date
language sql stable security definer set search_path = '' as $$
  select app.open_day(company_id, date, array(select account_id from public.ledgra_journal_lines where journal_entry_id = p_entry_id))
  from public.ledgra_journal_entries where id = p_entry_id
$$;

-- What the question before it proposes.
create or replace function public.ledgra_day_to_take_back(p_entry_id uuid) returns date
language plpgsql stable security definer set search_path = '' as $$
begin
  if not (select company_id from public.ledgra_journal_entries where id = p_entry_id) = any (app.my_finance_companies()) then
    raise exception 'Entry not found' using errcode = 'PT404';
  end if;
  return app.day_to_take_back(p_entry_id);
end $$;
select app.offer('public.ledgra_day_to_take_back(uuid)', 'authenticated');

-- Takes back what a record has booked, and gives the day. Someone may name another one, as when a bank returned money later.
create or replace function app.take_entry_back(p_entry_id uuid, p_reason text default null, p_date date default null) returns date
language plpgsql security definer set search_path = '' as $$
declare
  v_booked constant date := (select date from public.ledgra_journal_entries where id = p_entry_id);
  v_date constant date := coalesce(p_date, app.day_to_take_back(p_entry_id));
begin
  if v_date < v_booked then
    raise exception 'This was booked on %, so it can''t be taken back before.', v_booked using errcode = '23514';
  end if;
  perform app.reverse_entry(p_entry_id, v_date, p_reason);
  return v_date;
end $$;

-- One attachment more or less; two people who add one at the same moment both keep theirs.
create or replace function public.ledgra_attach_to_entry(p_entry_id uuid, p_attachment jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v_attachments jsonb;
begin
  perform app.require_finance((select company_id from public.ledgra_journal_entries where id = p_entry_id), 'accounting.edit');
  update public.ledgra_journal_entries
  set attachments = attachments || jsonb_build_array(
    p_attachment || jsonb_build_object('uploadedBy', auth.uid(), 'uploadedAt', now()))
  where id = p_entry_id returning attachments into v_attachments;
  return v_attachments;
end $$;
select app.offer('public.ledgra_attach_to_entry(uuid,jsonb)', 'authenticated');

create or replace function public.ledgra_detach_from_entry(p_entry_id uuid, p_attachment_id text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  e public.ledgra_journal_entries;
  v_attachments jsonb;
  v_closed text;
begin
  select * into e from public.ledgra_journal_entries where id = p_entry_id;
  perform app.require_finance(e.company_id, 'accounting.edit');
  -- What proves a closed period stays with it.
  if e.is_posted then
    v_closed := app.closed_because(e.company_id, e.date, array(select account_id from public.ledgra_journal_lines where journal_entry_id = e.id));
    if v_closed is not null then raise exception '%', v_closed using errcode = 'PT409', detail = 'period_locked'; end if;
  end if;
  update public.ledgra_journal_entries set attachments = (
    select coalesce(jsonb_agg(a order by n), '[]') from jsonb_array_elements(attachments) with ordinality l (a, n)
    where a ->> 'id' is distinct from p_attachment_id)
  where id = p_entry_id returning attachments into v_attachments;
  return v_attachments;
end $$;
select app.offer('public.ledgra_detach_from_entry(uuid,text)', 'authenticated');

-- What was posted from one day to another, both included, in the company's currency, by account and by
-- whatever else is asked for: month, class, cost_center, location, project. Whole months are read from
-- their sums, and only the days of a month that has begun or ended between from the lines.
create or replace function app.ledger_sums(p_company_id uuid, p_from date default null, p_to date default null, p_by text[] default '{}')
returns table (
  account_id uuid, month date, class_id uuid, cost_center_id uuid, location_id uuid, project_id uuid,
  debit numeric, credit numeric
) language sql stable security definer set search_path = '' as $$
  with bounds as (
    select coalesce(p_from, '-infinity') as first_day, coalesce(p_to, 'infinity') as last_day,
      coalesce(date_trunc('month', p_from + interval '1 month' - interval '1 day')::date, '-infinity') as whole_from,
      coalesce(date_trunc('month', p_to + interval '1 day')::date, 'infinity') as whole_to
  ), posted as (
    select s.* from bounds b join public.ledgra_monthly_sums s
      on s.company_id = p_company_id and s.month >= b.whole_from and s.month < b.whole_to
    union all
    select e.company_id, l.account_id, date_trunc('month', e.date)::date, l.class_id, l.cost_center_id, l.location_id,
      l.project_id, l.base_debit, l.base_credit
    from bounds b
    cross join lateral (
      select b.first_day as since, least(b.whole_from - 1, b.last_day) as till where p_from is not null
      union all
      select greatest(b.whole_to, b.whole_from), b.last_day where p_to is not null
    ) days
    join public.ledgra_journal_entries e
      on e.company_id = p_company_id and e.is_posted and e.date between days.since and days.till
    join public.ledgra_journal_lines l on l.journal_entry_id = e.id
  )
  select account_id,
    case when 'month' = any (p_by) then month end, case when 'class' = any (p_by) then class_id end,
    case when 'cost_center' = any (p_by) then cost_center_id end, case when 'location' = any (p_by) then location_id end,
    case when 'project' = any (p_by) then project_id end,
    sum(debit), sum(credit)
  from posted group by 1, 2, 3, 4, 5, 6
$$;

create or replace function app.tell_of_posting() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.tell_finance(new.company_id, 'journal.posted', jsonb_build_object(
    'id', new.id, 'entry_number', new.entry_number, 'date', new.date, 'description', new.description,
    'text', concat('Entry ', new.entry_number, ' was posted', ': ' || nullif(new.description, ''))));
  return null;
end $$;

-- Beside what makes an entry sound: large entries that people write by hand wait for someone who may
-- approve them, and opening balances can be closed.
create or replace function app.follow_accounting_policy() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_settings constant jsonb := (select settings from public.ledgra_companies where id = new.company_id);
  v_limit constant numeric := app.setting('fiscora', v_settings, 'accounting_policy', 'approval_required_over');
begin
  if app.setting('fiscora', v_settings, 'accounting_policy', 'approval_enabled')::boolean and new.source_type = 'manual' and auth.uid() is not null
    and not new.company_id = any (app.my_finance_companies('accounting.approve'))
    and (select sum(base_debit) from public.ledgra_journal_lines where journal_entry_id = new.id) > v_limit
  then
    raise exception 'Entries over % are posted by someone who may approve them. Save this one as a draft.',
      to_char(v_limit, 'FM999,999,999,990.00') using errcode = '42501';
  end if;
  if app.setting('fiscora', v_settings, 'accounting_policy', 'opening_balances_locked')::boolean and exists (
    select from public.ledgra_journal_lines
    where journal_entry_id = new.id and account_id = app.default_account(new.company_id, 'opening_balance_equity'))
  then
    raise exception 'The opening balances are locked by the accounting policy.' using errcode = 'PT409';
  end if;
  return new;
end $$;

-- How many lines each account had in a period, and what they came to.
create or replace function public.ledgra_ledger_totals(p_company_id uuid, p_from date default null, p_to date default null)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    select coalesce(jsonb_agg(jsonb_build_object('account_id', id, 'count', count, 'debit', debit, 'credit', credit)), '[]')
    from (
      select l.account_id as id, count(*), sum(l.base_debit) as debit, sum(l.base_credit) as credit
      from public.ledgra_journal_entries e join public.ledgra_journal_lines l on l.journal_entry_id = e.id
      where e.company_id = p_company_id and e.is_posted
        and (p_from is null or e.date >= p_from) and (p_to is null or e.date <= p_to)
      group by 1
    ) accounts);
end $$;
select app.offer('public.ledgra_ledger_totals(uuid,date,date)', 'authenticated');

-- What people write is "manual", whatever they call it: an entry in the name of an invoice would stand in the
-- place of the invoice's own, and escape the limit above which entries are approved. What its lines are worth
-- in the company's currency follows from its rate.
create or replace function public.ledgra_post_entry(p_company_id uuid, p_entry jsonb, p_lines jsonb, p_post boolean default true)
returns setof public.ledgra_journal_entries language plpgsql security definer set search_path = '' as $$
declare
  v_id uuid;
  v_posted public.ledgra_journal_entries;
begin
  perform app.require_finance(p_company_id, case when p_post then 'accounting.post' else 'accounting.edit' end);
  perform app.lock_books(p_company_id);
  -- Where the connection broke before the answer came, the same entry is posted again.
  select * into v_posted from public.ledgra_journal_entries where id = (p_entry ->> 'id')::uuid and company_id = p_company_id and is_posted;
  if v_posted.id is not null then
    if (v_posted.date, v_posted.description) is distinct from ((p_entry ->> 'date')::date, coalesce(p_entry ->> 'description', ''))
      or (select sum(debit) from public.ledgra_journal_lines where journal_entry_id = v_posted.id)
        is distinct from (select sum(round(coalesce((line ->> 'debit')::numeric, 0), app.booked_digits(coalesce(v_posted.currency, c.base_currency))))
          from jsonb_array_elements(p_lines) line, public.ledgra_companies c where c.id = p_company_id)
    then
      raise exception '% is posted already. Reverse it to change it.', v_posted.entry_number using errcode = 'PT409';
    end if;
    return next v_posted;
    return;
  end if;
  if coalesce(p_entry ->> 'source_type', 'manual') <> 'manual' then
    raise exception 'An entry for another record is posted with that record.' using errcode = '22023';
  elsif jsonb_path_exists(p_lines, '$[*] ? (exists (@.base_debit) || exists (@.base_credit))') then
    raise exception 'What a line is worth in the company''s currency follows from the entry''s rate.' using errcode = '22023';
  end if;
  v_id := app.post_entry(p_company_id, '{"source_type": "manual"}' || p_entry - 'created_by', p_lines, p_post);
  return query select * from public.ledgra_journal_entries where id = v_id;
end $$;
select app.offer('public.ledgra_post_entry(uuid,jsonb,jsonb,boolean)', 'authenticated');

-- The same for entries from the files of another program: their source is the import.
create or replace function app.posted_openings(p_company_id uuid) returns table (account_id uuid, amount numeric)
language sql stable security definer set search_path = '' as $$
  select l.account_id, sum(l.base_debit - l.base_credit)
  from public.ledgra_journal_entries e join public.ledgra_journal_lines l on l.journal_entry_id = e.id
  where e.company_id = p_company_id and e.source_type in ('bank_opening', 'inventory_opening') and e.is_posted and e.reversal_id is null
    and l.account_id is distinct from app.default_account(p_company_id, 'opening_balance_equity')
  group by 1
$$;

-- What bank accounts and stock began with, where that was posted by itself. A trial balance leaves these accounts out.
create or replace function public.ledgra_posted_openings(p_company_id uuid) returns table (account_id uuid, name text, amount numeric)
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'accounting.view');
  return query select o.account_id, a.name, o.amount from app.posted_openings(p_company_id) o join public.ledgra_accounts a on a.id = o.account_id order by a.code, a.name;
end $$;
select app.offer('public.ledgra_posted_openings(uuid)', 'authenticated');

-- The lines of a trial balance without the accounts whose opening balance stands already. What they held against the
-- others is in opening equity since.
create or replace function app.without_posted_openings(p_company_id uuid, p_lines jsonb) returns jsonb
language sql stable security definer set search_path = '' as $$
  with lines as (
    select line, n, (line ->> 'account_id')::uuid in (select account_id from app.posted_openings(p_company_id)) as is_known,
      coalesce((line ->> 'debit')::numeric, 0) - coalesce((line ->> 'credit')::numeric, 0) as amount
    from jsonb_array_elements(p_lines) with ordinality x (line, n)
  ), known as (select sum(amount) as amount from lines where is_known)
  select coalesce(jsonb_agg(line order by n) filter (where not is_known), '[]') || coalesce((
    select jsonb_build_array(jsonb_build_object('account_id', app.default_account(p_company_id, 'opening_balance_equity'),
      case when amount > 0 then 'debit' else 'credit' end, abs(amount))) from known where amount <> 0), '[]')
  from lines
$$;

create or replace function app.import_entry(p_company_id uuid, p_kind text, p_entry jsonb) returns text
language plpgsql security definer set search_path = '' as $$
declare
  v_type constant text := case p_kind when 'opening' then 'opening_balance' else 'migration' end;
  v_step constant text := coalesce(p_entry ->> 'import_key', '');
begin
  if app.entry_of(p_company_id, v_type, p_company_id, v_step) is not null then
    return case p_kind when 'opening' then 'opening balances stand already' else 'entry already exists' end;
  end if;
  perform app.post_entry(p_company_id, p_entry - '{import_key,lines,created_by}'::text[]
    || jsonb_build_object('source_type', v_type, 'source_id', p_company_id, 'source_step', v_step),
    case p_kind when 'opening' then app.without_posted_openings(p_company_id, p_entry -> 'lines') else p_entry -> 'lines' end);
  return null;
end $$;

-- Taken back by itself, the entry of a document leaves the document open in its list and gone from the ledger,
-- and it could never be voided.
create or replace function public.ledgra_reverse_entry(
  p_entry_id uuid, p_date date default null, p_reason text default null, p_overrides_lock boolean default false
) returns setof public.ledgra_journal_entries language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_journal_entries;
  v_document text;
  v_id uuid;
begin
  select * into v from public.ledgra_journal_entries where id = p_entry_id;
  perform app.require_finance(v.company_id, 'accounting.post');
  perform app.lock_books(v.company_id);
  v_document := app.standing_document(p_entry_id);
  if v_document is not null and (select reversal_id is null from public.ledgra_journal_entries where id = p_entry_id) then
    raise exception 'This entry belongs to %. Take that back, and the entry goes with it.', v_document using errcode = 'PT409';
  end if;
  v_id := app.reverse_entry(p_entry_id, p_date, p_reason, p_overrides_lock);
  return query select * from public.ledgra_journal_entries where id = v_id;
end $$;
select app.offer('public.ledgra_reverse_entry(uuid,date,text,boolean)', 'authenticated');

-- A schedule posts what its writer wrote, and so does a file.
create or replace function app.approve_posting() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_limit constant numeric := app.posting_limit(new.company_id);
  v_amount numeric;
begin
  if v_limit is null then return new; end if;
  if tg_table_name = 'ledgra_journal_entries' then
    select sum(base_debit) into v_amount from public.ledgra_journal_lines where journal_entry_id = new.id;
  else
    select sum(coalesce(nullif(line ->> 'debit', '')::numeric, 0)) into v_amount from jsonb_array_elements(new.lines) line;
  end if;
  if v_amount > v_limit then
    raise exception 'Entries over % are posted by someone who may approve them.', to_char(v_limit, 'FM999,999,999,990.00') using errcode = '42501';
  end if;
  return new;
end $$;

-- An account with a year's payments has a hundred thousand lines, and a page shows the first few hundred:
-- only those are put in order and get their balance. The totals are still those of all.
create or replace function public.ledgra_account_lines(
  p_company_id uuid, p_account_ids uuid[], p_from date default null, p_to date default null,
  p_where jsonb default '{}', p_offset int default 0, p_limit int default 1000
) returns json language plpgsql stable security definer set search_path = '' as $$
declare v_answer json;
begin
  perform app.require_finance(p_company_id, 'accounting.view');
  with found as materialized (
    select l.id, l.position, l.base_debit as debit, l.base_credit as credit, e.id as entry_id, e.date, e.posted_at, e.entry_number
    from public.ledgra_journal_lines l
    join public.ledgra_journal_entries e on e.id = l.journal_entry_id
    where l.account_id = any (p_account_ids) and e.company_id = p_company_id and e.is_posted
      and (p_from is null or e.date >= p_from) and (p_to is null or e.date <= p_to)
      and (p_where = '{}' or (
        (not p_where ? 'class_id' or l.class_id is not distinct from nullif(p_where ->> 'class_id', '')::uuid)
        and (not p_where ? 'cost_center_id' or l.cost_center_id is not distinct from nullif(p_where ->> 'cost_center_id', '')::uuid)
        and (not p_where ? 'location_id' or l.location_id is not distinct from nullif(p_where ->> 'location_id', '')::uuid)
        and (not p_where ? 'project_id' or l.project_id is not distinct from nullif(p_where ->> 'project_id', '')::uuid)
        and (not p_where ? 'contact_id' or l.contact_id is not distinct from nullif(p_where ->> 'contact_id', '')::uuid)))
  ), first as (
    select * from found order by date, posted_at, length(entry_number), entry_number, position, id limit p_offset + p_limit
  ), ordered as (
    select id, entry_id, debit, credit, row_number() over w as n, sum(debit - credit) over w as balance
    from first window w as (order by date, posted_at, length(entry_number), entry_number, position, id rows unbounded preceding)
  )
  select json_build_object('count', t.count, 'debit', t.debit, 'credit', t.credit,
    'lines', (
      select coalesce(json_agg(json_build_object('id', o.id, 'date', e.date, 'entry_id', e.id,
        'entry_number', e.entry_number, 'source_type', e.source_type, 'source_id', e.source_id,
        'description', coalesce(nullif(l.description, ''), e.description, ''), 'account_id', l.account_id, 'debit', o.debit,
        'credit', o.credit, 'balance', o.balance) order by n), '[]')
      from ordered o
      join public.ledgra_journal_lines l on l.id = o.id
      join public.ledgra_journal_entries e on e.id = o.entry_id
      where n > p_offset))
  into v_answer
  from (select count(*), coalesce(sum(debit), 0) as debit, coalesce(sum(credit), 0) as credit from found) t;
  return v_answer;
end $$;
select app.offer('public.ledgra_account_lines(uuid,uuid[],date,date,jsonb,integer,integer)', 'authenticated');

-- What a document is tagged with counts for what it earns or costs, unless a line says otherwise; a credit
-- note follows its invoice. People tag what the accounting policy asks for. What posts by itself can't be asked.
create or replace function app.follow_dimensions() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_tags jsonb;
  v_missing record;
begin
  case new.source_type
    when 'manual' then null;
    when 'invoice' then select to_jsonb(i) into v_tags from public.ledgra_invoices i where id = new.source_id;
    when 'bill' then select to_jsonb(b) into v_tags from public.ledgra_bills b where id = new.source_id;
    else
      select to_jsonb(i) into v_tags from public.ledgra_credit_notes n join public.ledgra_invoices i on i.id = n.invoice_id
      where n.id = new.source_id;
  end case;
  if num_nonnulls(v_tags ->> 'class_id', v_tags ->> 'cost_center_id', v_tags ->> 'location_id', v_tags ->> 'project_id') > 0 then
    update public.ledgra_journal_lines l set
      class_id = coalesce(l.class_id, (v_tags ->> 'class_id')::uuid),
      cost_center_id = coalesce(l.cost_center_id, (v_tags ->> 'cost_center_id')::uuid),
      location_id = coalesce(l.location_id, (v_tags ->> 'location_id')::uuid),
      project_id = coalesce(l.project_id, (v_tags ->> 'project_id')::uuid)
    from public.ledgra_accounts a
    where l.journal_entry_id = new.id and a.id = l.account_id and a.account_type in ('revenue', 'expense');
  end if;
  if auth.uid() is null or new.source_type = 'credit_note' then return new; end if;

  select l.position, d.label into v_missing
  from public.ledgra_companies c
  cross join jsonb_to_recordset(app.list(c.settings #> '{accounting_policy,dimensions}'))
    d (key text, label text, enabled boolean, required_on jsonb)
  join public.ledgra_journal_lines l on l.journal_entry_id = new.id
  join public.ledgra_accounts a on a.id = l.account_id and a.account_type in ('revenue', 'expense')
  where c.id = new.company_id and d.enabled and d.required_on ? case new.source_type when 'manual' then 'journal' else new.source_type end
    and to_jsonb(l) -> (d.key || '_id') = 'null'
    -- Not of the cent that a conversion leaves over.
    and l.debit + l.credit > 0
  order by l.position limit 1;
  if v_missing.label is not null then
    raise exception '%', case new.source_type
      when 'manual' then format('Line %s: choose a %s.', v_missing.position, v_missing.label)
      else format('Choose a %s for this %s.', v_missing.label, new.source_type) end using errcode = '23514';
  end if;
  return new;
end $$;

-- What a payment in another currency took off an account was the rounded rest of those before it. Taken back
-- alone, it can leave a cent that no later payment would clear; that is booked as rounding.
create or replace function app.even_out(d jsonb, p_account_id uuid, p_entry_id uuid, p_before numeric, p_after numeric) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_company constant uuid := d ->> 'company_id';
  v_moved numeric;
  v_rest numeric;
begin
  if d ->> 'exchange_rate' is null then return; end if;
  select coalesce(sum(base_credit - base_debit), 0) into v_moved
  from public.ledgra_journal_lines where journal_entry_id = p_entry_id and account_id = p_account_id;
  v_rest := v_moved - sign(v_moved) * app.booked_part(v_company, (d ->> 'exchange_rate')::numeric, p_after, p_before - p_after);
  if v_rest <> 0 then perform app.book_rounding(d, p_account_id, p_entry_id, v_rest); end if;
end $$;

-- Books the cents that taking an entry back left on the account that holds what a document owes.
create or replace function app.book_rounding(d jsonb, p_account_id uuid, p_entry_id uuid, p_rest numeric) returns void
language sql security definer set search_path = '' as $$
  select app.post_entry((d ->> 'company_id')::uuid, jsonb_build_object('date', (now() at time zone 'utc')::date, 'reference', d ->> 'number',
      'description', format('Rounding of %s', d ->> 'number'), 'source_type', 'exchange_rounding', 'source_id', p_entry_id,
      -- A credit and what it was used on can each leave a cent.
      'source_step', d ->> 'id'),
    jsonb_build_array(
      jsonb_build_object('account_id', p_account_id, 'contact_id', d ->> 'contact_id', case when p_rest > 0 then 'credit' else 'debit' end, abs(p_rest)),
      jsonb_build_object('account_id', app.default_account((d ->> 'company_id')::uuid, 'rounding'),
        case when p_rest > 0 then 'debit' else 'credit' end, abs(p_rest))))
$$;

-- True while two contacts are being merged. Whom a paper or a line concerns is then the only thing that changes.
create or replace function app.is_merging() returns boolean language sql stable set search_path = '' as $$
  select coalesce(current_setting('app.is_merging_contacts', true), '') = 'on'
$$;

-- Lines are written while their entry is a draft, and never touched again.
create or replace function app.guard_journal_lines() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_is_posted boolean;
begin
  if tg_op = 'UPDATE' and app.is_merging() then return null; end if;
  -- Waits for whoever is posting the entry at this moment.
  select bool_or(is_posted) into v_is_posted from (
    select is_posted from public.ledgra_journal_entries where id in (select journal_entry_id from rows) for share
  ) entries;
  if tg_op = 'UPDATE' and not v_is_posted then
    select bool_or(is_posted) into v_is_posted from (
      select is_posted from public.ledgra_journal_entries where id in (select journal_entry_id from moved) for share
    ) entries;
  end if;
  if v_is_posted then
    raise exception 'The lines of a posted entry stay as they are. Reverse the entry instead.' using errcode = '23514';
  end if;
  return null;
end $$;

create or replace function app.follow_entry() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if new.is_posted and not old.is_posted then perform app.write_bank_lines(new.id); end if;
  if new.reversal_id is not null and old.reversal_id is null then
    perform app.take_bank_lines_back(new.id, new.reversal_id);
    if new.source_type = 'bank_opening' then perform app.take_bank_opening_back(new.id); end if;
  end if;
  return null;
end $$;

-- Whether an entry, or what it takes back, gives an account another value and moves none of its money.
create or replace function app.only_revalues(p_entry public.ledgra_journal_entries) returns boolean
language sql stable security definer set search_path = '' as $$
  select coalesce(p_entry.source_type = 'fx_revaluation' or p_entry.source_type = 'reversal' and exists (
    select from public.ledgra_journal_entries where id = p_entry.source_id and source_type = 'fx_revaluation'), false)
$$;

-- A foreign account is reconciled first and revalued then: its seal covers what the bank holds, not what that
-- is worth.
create or replace function app.guard_journal_entry() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_base text;
  v_fault text;
  v_changing text[] := '{attachments,is_reconciled,reversal_id,updated_at}';
begin
  if tg_op = 'DELETE' then
    if not app.has_finance_company(old.company_id) then return old; end if;
    if old.is_posted or old.is_reconciled then
      raise exception 'Posted or reconciled entries cannot be deleted — create a reversing entry instead.'
        using errcode = '23514';
    end if;
    perform app.log_finance(old.company_id, 'journal_entry', old.id::text, 'deleted',
      jsonb_build_object('date', old.date, 'description', old.description));
    return old;
  elsif tg_op = 'INSERT' then
    if new.is_posted then
      raise exception 'An entry is posted after its lines are written.' using errcode = '23514';
    end if;
    return new;
  elsif old.is_posted then
    -- The name goes when its account does.
    if new.created_by is null then v_changing := v_changing || 'created_by'::text; end if;
    if to_jsonb(new) - v_changing <> to_jsonb(old) - v_changing
      or old.reversal_id is not null and new.reversal_id is distinct from old.reversal_id
      or new.reversal_id is distinct from old.reversal_id and not exists (
        select from public.ledgra_journal_entries
        where id = new.reversal_id and source_type = 'reversal' and source_id = new.id and is_posted)
    then
      raise exception 'A posted entry stays as it is. Reverse it instead.' using errcode = '23514';
    end if;
    return new;
  elsif not new.is_posted then
    return new;
  end if;

  perform app.lock_books(new.company_id);
  select base_currency into v_base from public.ledgra_companies where id = new.company_id;
  if new.workflow_status not in ('draft', 'review') then
    v_fault := format('Cannot post a journal entry that is already "%s".', new.workflow_status);
  elsif new.currency <> v_base and new.exchange_rate is null then
    v_fault := format('Foreign-currency entry (%s) needs a valid exchange rate to %s.', new.currency, v_base);
  else
    v_fault := app.fault_in_lines(new, v_base);
  end if;
  if v_fault is not null then raise exception '%', v_fault using errcode = '23514'; end if;

  v_fault := app.closed_because(new.company_id, new.date, (
    select array_agg(distinct account_id) from public.ledgra_journal_lines
    where journal_entry_id = new.id and not app.only_revalues(new)
  ), new.overrides_lock);
  if v_fault is not null then raise exception '%', v_fault using errcode = 'PT409', detail = 'period_locked'; end if;
  new.overrides_lock := exists (select from public.ledgra_active_period_lock(new.company_id, new.date));

  new.entry_number := coalesce(new.entry_number, app.next_number(new.company_id, 'journal', 'JE'));
  new.posted_at := now();
  insert into public.ledgra_monthly_sums as sums
    (company_id, account_id, month, class_id, cost_center_id, location_id, project_id, debit, credit)
  select new.company_id, account_id, date_trunc('month', new.date), class_id, cost_center_id, location_id, project_id,
    sum(base_debit), sum(base_credit)
  from public.ledgra_journal_lines where journal_entry_id = new.id
  group by account_id, class_id, cost_center_id, location_id, project_id
  on conflict (company_id, month, account_id, class_id, cost_center_id, location_id, project_id)
    do update set debit = sums.debit + excluded.debit, credit = sums.credit + excluded.credit;
  perform app.log_finance(new.company_id, 'journal_entry', new.id::text,
    case when new.overrides_lock then 'posted_in_closed_period' else 'posted' end,
    jsonb_build_object('number', new.entry_number, 'date', new.date, 'description', new.description));
  return new;
end $$;

-- What an entry was posted for: the record that posted it, the invoices or bills that it pays, and what the bank
-- tells of it, named by its account. Whoever asks sees those that they may see.
create or replace function public.ledgra_entry_papers(p_entry_id uuid) returns table (place text, id uuid, number text)
language sql stable set search_path = '' as $$
  with entry as materialized (
    select source_type, source_id from public.ledgra_journal_entries where id = p_entry_id
  ), used as materialized (
    select * from public.ledgra_credit_uses where journal_entry_id = p_entry_id
  ), paid as materialized (
    select invoice_id from public.ledgra_invoice_payments where journal_entry_id = p_entry_id union select invoice_id from used
  ), settled as materialized (
    select bill_id from public.ledgra_bill_payments where journal_entry_id = p_entry_id and payment_run_id is null
    union select bill_id from used
  )
  select 'pay-runs', r.id, r.run_number from entry join public.ledgra_pay_runs r on r.id = source_id where source_type = 'pay_run'
  union all
  select 'bill-payments', r.id, r.run_number from entry join public.ledgra_payment_runs r on r.id = source_id where source_type = 'payment_run'
  union all
  select 'reimbursements', r.id, r.run_number from entry join public.ledgra_reimbursement_runs r on r.id = source_id
  where source_type = 'reimbursement_run'
  union all
  select 'expenses', x.id, x.description from entry join public.ledgra_expenses x on x.id = source_id where source_type = 'expense'
  union all
  select 'delivery-notes', n.id, n.note_number from entry join public.ledgra_delivery_notes n on n.id = source_id where source_type = 'delivery_note'
  union all
  select 'goods-receipts', g.id, g.grn_number from entry join public.ledgra_goods_receipts g on g.id = source_id where source_type = 'goods_receipt'
  union all
  select 'credit-notes', n.id, n.credit_number from public.ledgra_credit_notes n
  where n.id in (select source_id from entry where source_type = 'credit_note' union select credit_note_id from used)
  union all
  select 'retainers', r.id, r.retainer_number from public.ledgra_retainers r
  where r.id in (select source_id from entry where source_type = 'retainer' union select retainer_id from used)
  union all
  select 'vendor-credits', v.id, v.credit_number from public.ledgra_vendor_credits v
  where v.id in (select source_id from entry where source_type = 'vendor_credit' union select vendor_credit_id from used)
  union all
  (select 'invoices', i.id, i.invoice_number from public.ledgra_invoices i
    where i.id in (select source_id from entry where source_type = 'invoice' union select invoice_id from paid) order by issue_date, i.id)
  union all
  (select 'bills', b.id, b.bill_number from public.ledgra_bills b
    where b.id in (select source_id from entry where source_type = 'bill' union select bill_id from settled) order by issue_date, b.id)
  union all
  select 'transactions', t.id, b.account_name from public.ledgra_bank_transactions t
  join public.ledgra_bank_accounts b on b.id = t.bank_account_id where t.journal_entry_id = p_entry_id and t.matched_to is null
$$;
select app.offer('public.ledgra_entry_papers(uuid)', 'authenticated');

-- Posts the parts of a step: a list of step, part and amount, and where they apply account_id, description,
-- contact_id, project_id, tax_rate_id, and base, the amount in the company's currency where it was booked at
-- another rate. What the rates leave over is a realised gain or loss. A contact_id of the entry is that of all its lines.
create or replace function app.post_parts(p_company_id uuid, p_entry jsonb, p_parts jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_owed constant uuid[] := array[app.posting_account(p_company_id, 'receivables'), app.posting_account(p_company_id, 'payables')];
  v_name text;
  v_digits int;
  v_base text;
  v_rate constant numeric := coalesce((p_entry ->> 'exchange_rate')::numeric, 1);
  v record;
begin
  select a.name into v_name
  from jsonb_to_recordset(p_parts) x (step text, part text, amount numeric, account_id uuid)
  join app.postings p on p.step = x.step and p.part = x.part and p.purpose not in ('receivables', 'payables')
  join public.ledgra_accounts a on a.id = x.account_id
  where x.amount <> 0
    and x.step = any ('{invoice,credit_note,bill,retainer,vendor_credit,grn,sale,sale_return,transfer_out,transfer_in,adjustment,opening,landed_cost}')
    and x.account_id = any (v_owed)
    -- What was booked there before can still be taken back.
    and p_entry ->> 'source_step' is distinct from 'taken back'
  limit 1;
  if v_name is not null then
    raise exception '"%" holds what open invoices and bills come to. Choose another account for this.', v_name using errcode = '23514';
  end if;

  select base_currency, app.booked_digits(base_currency) into strict v_base, v_digits from public.ledgra_companies where id = p_company_id;
  with parts as (
    select n, p.step, p.part, p.amount, p.base, p.account_id, coalesce(p.description, t.description) as description,
      coalesce(p.contact_id, (p_entry ->> 'contact_id')::uuid) as contact_id, p.project_id, p.tax_rate_id, t.side, t.purpose,
      case when p.amount <> 0 then p.amount else p.base end < 0 as is_turned
    from jsonb_array_elements(p_parts) with ordinality x (part, n)
    cross join lateral jsonb_to_record(x.part) p (step text, part text, amount numeric, base numeric, account_id uuid,
      description text, contact_id uuid, project_id uuid, tax_rate_id uuid)
    left join app.postings t on t.step = p.step and t.part = p.part
  ), purposes as materialized (
    select purpose, app.posting_account(p_company_id, purpose) as id from parts where account_id is null group by purpose
  ), lines as (
    select min(n) as n, coalesce(p.account_id, a.id) as account_id, (p.side = 'debit') <> p.is_turned as is_debit,
      sum(abs(p.amount)) as amount, case when count(p.base) > 0 then sum(abs(coalesce(p.base, round(p.amount / v_rate, v_digits)))) end as base,
      p.description, p.contact_id, p.project_id, p.tax_rate_id, min(p.purpose) as purpose, bool_or(p.side is null) as is_unknown,
      min(p.step || ' ' || p.part) as name
    from parts p left join purposes a on a.purpose = p.purpose
    where p.amount <> 0 or p.base <> 0
    group by 2, 3, p.description, p.contact_id, p.project_id, p.tax_rate_id
  )
  select jsonb_agg(jsonb_strip_nulls(jsonb_build_object('account_id', account_id, 'description', description,
      'contact_id', contact_id, 'project_id', project_id, 'tax_rate_id', tax_rate_id,
      case when is_debit then 'debit' else 'credit' end, amount,
      case when is_debit then 'base_debit' else 'base_credit' end, base)) order by n) as lines,
    min(name) filter (where is_unknown) as unknown, min(purpose) filter (where account_id is null) as missing,
    -- Only amounts booked at different rates leave more over than their rounding.
    sum(case when is_debit then 1 else -1 end * coalesce(base, round(amount / v_rate, v_digits))) as rest,
    count(*) as count, count(base) > 0 as is_mixed
  into v from lines;
  if v.unknown is not null then
    raise exception 'Nothing says how "%" is posted.', v.unknown;
  elsif v.missing is not null then
    raise exception 'Set an account for "%" in Default Accounts.', replace(v.missing, '_', ' ') using errcode = '23514';
  elsif v.lines is null then
    return null;
  end if;
  if v.is_mixed and abs(v.rest) > v.count * 0.5 * 10 ^ -v_digits then
    v.lines := v.lines || jsonb_build_object('account_id', app.default_account(p_company_id, case when v.rest > 0 then 'realized_gain' else 'realized_loss' end),
      case when v.rest > 0 then 'base_credit' else 'base_debit' end, abs(v.rest), 'description', 'Exchange difference');
  end if;
  return app.post_entry(p_company_id, p_entry - 'contact_id', v.lines);
end $$;

-- journals/<entry>/… holds what a posted amount is proved by: it is for those who see or change entries. An entry lets
-- go of a file before that can be deleted.
create or replace function app.may_use_journal_files(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (
    select from unnest(p_paths) path where not exists (
      select from public.ledgra_journal_entries e join public.ledgra_companies c on c.id = e.company_id
      where e.id::text = split_part(path, '/', 4) and c.workspace_id::text = split_part(path, '/', 1)
        and not (p_write and e.attachments @> jsonb_build_array(jsonb_build_object('key', regexp_replace(path, '^[^/]+/[^/]+/', ''))))
        and c.id = any (app.my_finance_companies(case when p_write then 'accounting.edit' else 'accounting.view' end))))
$$;

-- The document whose entry this is and that still counts on it, by its name. Each app that posts says so for its
-- own documents, by a function in app.entry_documents; the first that knows one answers.
create or replace function app.standing_document(p_entry_id uuid) returns text
language plpgsql stable security definer set search_path = '' as $$
declare
  v_rule text;
  v_document text;
begin
  for v_rule in select rule from app.entry_documents order by place loop
    execute format('select %s($1)', v_rule) into v_document using p_entry_id;
    exit when v_document is not null;
  end loop;
  return v_document;
end $$;

-- The largest entry that the caller may post by their own hand; null is any.
create or replace function app.posting_limit(p_company_id uuid) returns numeric language sql stable security definer set search_path = '' as $$
  select app.setting('fiscora', settings, 'accounting_policy', 'approval_required_over')::numeric
  from public.ledgra_companies
  where id = p_company_id and app.setting('fiscora', settings, 'accounting_policy', 'approval_enabled')::boolean and auth.uid() is not null
    and not p_company_id = any (app.my_finance_companies('accounting.approve'))
$$;
