-- What came and went at the bank, once for every movement. A statement brings lines; a posting elsewhere that
-- touches a bank account's ledger account writes its own. Where both tell of one movement they are a pair, and
-- the bank's line stands for it.
alter table public.ledgra_bank_transactions
  -- Written by a posting: no statement has told of it yet.
  add column from_books boolean not null default false,
  -- The line that stands for this one. Until the two are parted again this one counts nowhere.
  add column matched_to uuid,
  add constraint matched_counts_nowhere check (matched_to is null or status = 'excluded'),
  add constraint not_matched_to_itself check (matched_to <> id);
select app.link_finance('public.ledgra_bank_transactions', '{"matched_to": "ledgra_bank_transactions"}');
create unique index matched_once on public.ledgra_bank_transactions (matched_to) where matched_to is not null;

-- ---------------------------------------------------------------- sealed months

create table public.ledgra_reconciliation_reports (
  like app.finance_record including all,
  bank_account_id uuid not null,
  period_start date not null,
  period_end date not null check (period_end >= period_start),
  opening_balance numeric not null default 0,
  closing_balance numeric not null default 0,
  ledger_balance numeric not null default 0,
  difference numeric not null default 0,
  status text not null default 'draft' check (status in ('draft', 'signed_off')),
  report_number text,
  sealed_at timestamptz,
  seal_hash text,
  reopened_at timestamptz,
  reopen_reason text,
  pdf_url text, pdf_sha256 text, pdf_size_bytes bigint,
  excel_url text, excel_sha256 text, excel_size_bytes bigint,
  archived_at timestamptz
);
select app.tie_finance('public.ledgra_reconciliation_reports', '{"bank_account_id": "ledgra_bank_accounts"}');
create index on public.ledgra_reconciliation_reports (bank_account_id, period_end desc);
select app.link_finance('public.ledgra_bank_transactions', '{"reconciliation_report_id": "ledgra_reconciliation_reports"}');

create table public.ledgra_reconciliation_signoffs (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null,
  report_id uuid not null,
  signature_name text not null check (trim(signature_name) <> ''),
  signed_off_at timestamptz not null default now(),
  signed_off_by uuid default auth.uid() references auth.users (id) on delete set null,
  notes text,
  statement_file_s3_key text,
  statement_file_name text,
  statement_file_sha256 text,
  statement_file_size_bytes bigint,
  revoked_at timestamptz
);
select app.tie_finance_lines('public.ledgra_reconciliation_signoffs', 'report_id', 'ledgra_reconciliation_reports');
create unique index one_signoff_in_force on public.ledgra_reconciliation_signoffs (report_id) where revoked_at is null;

select app.protect_finance(name::regclass, 'banking.view', 'banking.edit'), app.only_read(name::regclass)
from unnest('{public.ledgra_reconciliation_reports,public.ledgra_reconciliation_signoffs}'::text[]) name;
select app.announce('public.ledgra_reconciliation_reports');

-- The sealed report that covers a day of a bank account.
create function app.sealed_report(p_bank_account_id uuid, p_date date) returns uuid
language sql stable security definer set search_path = '' as $$
  select id from public.ledgra_reconciliation_reports
  where bank_account_id = p_bank_account_id and status = 'signed_off' and p_date between period_start and period_end limit 1
$$;

-- A sealed month takes no posting on its bank account, whoever may post into a closed period.
alter function app.closed_because(uuid, date, uuid[], boolean) rename to closed_by_lock;
create function app.closed_because(
  p_company_id uuid, p_date date, p_account_ids uuid[] default '{}', p_overrides_lock boolean default false
) returns text language sql stable security definer set search_path = '' as $$
  select coalesce(app.closed_by_lock(p_company_id, p_date, p_account_ids, p_overrides_lock), (
    select format('%s is reconciled and sealed from %s to %s (period_locked).', b.account_name, r.period_start, r.period_end)
    from public.ledgra_bank_accounts b
    join public.ledgra_reconciliation_reports r on r.id = app.sealed_report(b.id, p_date)
    where b.company_id = p_company_id and b.account_id = any (p_account_ids) limit 1))
$$;

create function app.guard_sealed_line() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_sealed constant uuid := coalesce(
  case when tg_op <> 'INSERT' then app.sealed_report(old.bank_account_id, old.date) end,
  case when tg_op <> 'DELETE' then app.sealed_report(new.bank_account_id, new.date) end);
begin
  if v_sealed is not null and app.has_finance_company(coalesce(new.company_id, old.company_id)) then
    raise exception 'This month is reconciled and sealed. Reopen its report to change it (period_locked).'
      using errcode = 'PT409', detail = 'period_locked';
  end if;
  return coalesce(new, old);
end $$;
create trigger guard_sealed_line before insert or update or delete on public.ledgra_bank_transactions
  for each row execute function app.guard_sealed_line();

-- People classify lines and leave them out. That one is posted, matched or signed off follows from what was
-- done, and functions write it; what the bank said stays as it was once it is in the books.
create function app.guard_bank_line() returns trigger language plpgsql set search_path = '' as $$
declare
  v_told constant text[] := '{bank_account_id,date,amount,txn_type,contra_account_id,contact_id,tax_rate_id,status}';
  v_written constant text[] := '{journal_entry_id,matched_to,from_books,transfer_id,reconciliation_report_id}';
  v_new constant jsonb := to_jsonb(new);
  v_old constant jsonb := case tg_op when 'INSERT' then '{"from_books": false}' else to_jsonb(old) end;
begin
  if tg_op = 'DELETE' then
    if old.journal_entry_id is not null or old.matched_to is not null then
      raise exception 'This line is in the books. Take its posting back first.' using errcode = 'PT409';
    end if;
    return old;
  elsif exists (select from unnest(v_written) c where v_new ->> c is distinct from v_old ->> c)
    or new.status in ('posted', 'reconciled') and new.status is distinct from v_old ->> 'status'
  then
    raise exception 'A line is posted, matched and signed off by the functions for it.' using errcode = '42501';
  elsif (new.journal_entry_id is not null or new.matched_to is not null)
    and exists (select from unnest(v_told) c where v_new ->> c is distinct from v_old ->> c)
  then
    raise exception 'This line is in the books. Take its posting back first.' using errcode = 'PT409';
  end if;
  return new;
end $$;
create trigger guard_bank_line before insert or update on public.ledgra_bank_transactions
  for each row when (current_user = 'authenticated') execute function app.guard_bank_line();
create trigger guard_bank_line_end before delete on public.ledgra_bank_transactions
  for each row when (current_user = 'authenticated') execute function app.guard_bank_line();

-- ---------------------------------------------------------------- lines that postings write

-- Two bank accounts on one ledger account couldn't be told apart in the books.
create function app.guard_bank_ledger_account() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_name text;
begin
  select account_name into v_name from public.ledgra_bank_accounts
  where company_id = new.company_id and account_id = new.account_id and id <> new.id limit 1;
  if v_name is not null then
    raise exception '"%" is kept on this ledger account already. Choose another one.', v_name using errcode = '23514';
  end if;
  return new;
end $$;
create trigger guard_ledger_account before insert or update of account_id on public.ledgra_bank_accounts
  for each row execute function app.guard_bank_ledger_account();

-- The lines of an entry on bank accounts, in each account's currency. Openings and revaluations move no money,
-- and functions that post a bank's own line name it themselves.
create function app.write_bank_lines(p_entry_id uuid, p_always boolean default false) returns void
language sql security definer set search_path = '' as $$
  with moved as (
    select e.company_id, e.date, e.description, e.reference, b.id as bank_account_id, b.currency,
      case when count(distinct l.contact_id) = 1 then min(l.contact_id::text)::uuid end as contact_id,
      case
        when b.currency = coalesce(e.currency, c.base_currency) then sum(l.debit - l.credit)
        when b.currency = c.base_currency then sum(l.base_debit - l.base_credit)
        when sum(l.debit - l.credit) = 0 then 0
        else sum(l.base_debit - l.base_credit) * app.known_rate(e.company_id, b.currency, e.date)
      end as amount
    from public.ledgra_journal_entries e
    join public.ledgra_companies c on c.id = e.company_id
    join public.ledgra_journal_lines l on l.journal_entry_id = e.id
    join lateral (select * from public.ledgra_bank_accounts where company_id = e.company_id and account_id = l.account_id
      order by created_at, id limit 1) b on true
    where e.id = p_entry_id and (p_always or coalesce(e.source_type, '')
      not in ('bank_txn', 'bank_transfer', 'opening_balance', 'migration', 'fx_revaluation', 'reversal'))
    group by e.id, c.id, b.id, b.currency
  ), rounded as (
    select *, round(amount, app.booked_digits(currency)) as rest from moved
  )
  insert into public.ledgra_bank_transactions (company_id, bank_account_id, date, description, reference, amount, txn_type,
    contact_id, status, classification_source, journal_entry_id, from_books)
  select company_id, bank_account_id, date, description, reference, abs(rest), case when rest > 0 then 'credit' else 'debit' end,
    contact_id, 'posted', 'books', p_entry_id, true
  from rounded where rest <> 0
$$;

-- A reversed entry takes its bank lines along: what was written goes, and what the bank told is open again.
-- A sealed line stays, and the reversal is a movement of its own.
create function app.take_bank_lines_back(p_entry_id uuid, p_reversal_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  for v in select * from public.ledgra_bank_transactions where journal_entry_id = p_entry_id and matched_to is null for update loop
    if app.sealed_report(v.bank_account_id, v.date) is not null then
      perform app.write_bank_lines(p_reversal_id, true);
      return;
    end if;
  end loop;
  delete from public.ledgra_bank_transactions where journal_entry_id = p_entry_id and from_books;
  update public.ledgra_bank_transactions
  set status = case when contra_account_id is null then 'uncategorized' else 'categorized' end,
    journal_entry_id = null, transfer_id = null, is_reconciled = false
  where journal_entry_id = p_entry_id;
end $$;

create function app.follow_entry() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if new.is_posted and not old.is_posted then perform app.write_bank_lines(new.id); end if;
  if new.reversal_id is not null and old.reversal_id is null then perform app.take_bank_lines_back(new.id, new.reversal_id); end if;
  return null;
end $$;
create trigger follow_entry after update of is_posted, reversal_id on public.ledgra_journal_entries
  for each row execute function app.follow_entry();

-- What was posted before.
do $$
declare v_id uuid;
begin
  for v_id in select id from public.ledgra_journal_entries where is_posted and reversal_id is null order by date, created_at loop
    begin
      perform app.write_bank_lines(v_id);
    exception when check_violation then
      raise warning 'No bank line for entry %: %', v_id, sqlerrm;
    end;
  end loop;
end $$;
