-- The accounts that a tax rate had before. Returns of past months count what its documents booked there.
create table app.former_tax_accounts (
  rate_id uuid not null references public.ledgra_tax_rates (id) on delete cascade,
  account_id uuid not null references public.ledgra_accounts (id) on delete cascade,
  is_output boolean not null,
  primary key (rate_id, account_id, is_output)
);
create index on app.former_tax_accounts (account_id);

-- What took an entry back names the same rates.
alter table public.ledgra_journal_lines disable trigger guard_changed;
update public.ledgra_journal_lines l set tax_rate_id = o.tax_rate_id
from public.ledgra_journal_entries e join public.ledgra_journal_lines o on o.journal_entry_id = e.source_id
where e.source_type = 'reversal' and l.journal_entry_id = e.id and o.position = l.position and o.account_id = l.account_id
  and o.tax_rate_id is not null and l.tax_rate_id is null;
set constraints all immediate;
alter table public.ledgra_journal_lines enable trigger guard_changed;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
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

create or replace function app.complete_tax_rate() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if new.direction <> 'purchases' then
    new.output_account_id := coalesce(new.output_account_id, app.default_account(new.company_id, 'output_tax'));
  end if;
  if new.direction <> 'sales' then
    new.input_account_id := coalesce(new.input_account_id, app.default_account(new.company_id, 'input_tax'));
  end if;
  -- What its documents booked to the accounts that it had until now stays tax.
  if tg_op = 'UPDATE' then
    insert into app.former_tax_accounts (rate_id, account_id, is_output)
    select old.id, id, is_output from (values (old.output_account_id, new.output_account_id, true), (old.input_account_id, new.input_account_id, false))
      a (id, next_id, is_output)
    where id is distinct from next_id and id is not null on conflict do nothing;
  end if;
  if new.is_default and (tg_op = 'INSERT' or not old.is_default) then
    update public.ledgra_tax_rates set is_default = false where company_id = new.company_id and is_default and id <> new.id;
  end if;
  return new;
end $$;

create or replace function app.booked_tax(p_company_id uuid, p_from date, p_to date)
returns table (account_id uuid, is_output boolean, amount numeric)
language sql stable security definer set search_path = '' as $$
  with current as materialized (
    select a.id, bool_or(a.is_output) as is_output from (
      select output_account_id as id, true as is_output from public.ledgra_tax_rates where company_id = p_company_id
      union all select input_account_id, false from public.ledgra_tax_rates where company_id = p_company_id
      union all select app.posting_account(p_company_id, 'output_tax'), true
      union all select app.default_account(p_company_id, 'input_tax'), false
    ) a where a.id is not null group by a.id
  ), tax as materialized (
    select id, is_output, null::uuid as rate_id from current
    union all
    -- Of an account that a rate had before, only what its own documents booked there.
    select f.account_id, bool_or(f.is_output), f.rate_id from app.former_tax_accounts f join public.ledgra_tax_rates r on r.id = f.rate_id
    where r.company_id = p_company_id and f.account_id not in (select id from current) group by f.account_id, f.rate_id
  ), kinds as materialized (
    select a.id,
      a.id = any (array[app.default_account(p_company_id, 'opening_balance_equity')]) as is_opening,
      a.id not in (select id from tax)
        and coalesce(a.sub_type, '') not in ('cash', 'bank', 'credit_card', 'accounts_payable', 'accounts_receivable', 'other_expense')
        and a.id is distinct from app.default_account(p_company_id, 'clearing')
        and a.id is distinct from app.default_account(p_company_id, 'bank_fees') as is_taxed
    from public.ledgra_accounts a where a.company_id = p_company_id
  ), entries as materialized (
    select e.id from public.ledgra_journal_entries e
    join public.ledgra_journal_lines l on l.journal_entry_id = e.id
    join kinds k on k.id = l.account_id
    left join tax t on t.id = l.account_id and (t.rate_id is null or t.rate_id = l.tax_rate_id)
    cross join lateral (select case when e.source_type = 'reversal' then -1 else 1 end * (l.base_debit - l.base_credit) as moved) m
    where e.company_id = p_company_id and e.is_posted
      and (e.date between p_from and p_to or e.id in (select app.late_tax_entries(p_company_id, p_from, p_to)))
    -- Tax on imports stands alone: customs are paid it, or it is owed and deductible at once. What settles a return
    -- takes both kinds of tax down.
    group by e.id having not coalesce(bool_or(k.is_opening), false) and (bool_or(k.is_taxed)
      or sum(m.moved) filter (where not t.is_output) > 0 and coalesce(sum(m.moved) filter (where t.is_output), 0) <= 0)
  )
  select t.id, t.is_output, sum(case when t.is_output then 1 else -1 end * (l.base_credit - l.base_debit))
  from entries e join public.ledgra_journal_lines l on l.journal_entry_id = e.id
  join tax t on t.id = l.account_id and (t.rate_id is null or t.rate_id = l.tax_rate_id)
  group by t.id, t.is_output
$$;
set check_function_bodies = on;
-- End of the functions.

-- The log knows those that were changed until now.
insert into app.former_tax_accounts (rate_id, account_id, is_output)
select distinct r.id, a.id, f.is_output
from public.ledgra_audit_log l join public.ledgra_tax_rates r on r.id::text = l.entity_id
cross join (values ('output_account_id', true), ('input_account_id', false)) f (name, is_output)
join public.ledgra_accounts a on a.id::text = l.changes -> 'before' ->> f.name and a.company_id = r.company_id
where l.entity_type = 'tax_rate' and l.action = 'updated';
