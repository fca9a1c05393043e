-- What kept the bank's lines and their seals right only as long as nobody tried.

-- ---------------------------------------------------------------- amounts

-- The ledger books cents. A line of half a cent more would never agree with its own entry.
create function app.round_bank_line() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  new.amount := round(new.amount, (select app.booked_digits(currency) from public.ledgra_bank_accounts where id = new.bank_account_id));
  return new;
end $$;
create trigger a_round_line before insert or update on public.ledgra_bank_transactions
  for each row when (new.amount <> trunc(new.amount)) execute function app.round_bank_line();

-- ---------------------------------------------------------------- entries that belong to a match

-- What a line and its posting differ by was posted with their match. Reversed by itself, it would leave the ledger
-- apart from the bank.
alter function app.standing_document(uuid) rename to standing_document_but_matches;
create function app.standing_document(p_entry_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select coalesce((
    select 'the match of a bank line' from public.ledgra_journal_entries
    where id = p_entry_id and source_type = 'bank_txn' and source_step = 'difference'), app.standing_document_but_matches(p_entry_id))
$$;

-- Parting the two reverses that entry, so it asks for the same right as posting it did.
create or replace function public.ledgra_unmatch_bank_line(p_line_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_company constant uuid := (select company_id from public.ledgra_bank_transactions where id = p_line_id);
begin
  perform app.require_finance(v_company, 'banking.edit');
  if app.entry_of(v_company, 'bank_txn', p_line_id, 'difference') is not null then
    perform app.require_finance(v_company, 'banking.post');
  end if;
  perform app.unmatch_bank_line(p_line_id);
end $$;

-- ---------------------------------------------------------------- rules that post

-- A rule posts in the name of whoever runs it or planned its runs. So it is written by people who may post themselves.
create function app.guard_posting_rule() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if new.auto_create_journal then perform app.require_finance(new.company_id, 'banking.post'); end if;
  return new;
end $$;
create trigger guard_posting before insert or update on public.ledgra_bank_rules
  for each row when (current_user = 'authenticated') execute function app.guard_posting_rule();

-- ---------------------------------------------------------------- seals

-- A line that comes in while its month is being sealed waits, and is then refused.
create or replace function app.guard_sealed_line() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_comes constant boolean := tg_op = 'INSERT'
    or tg_op = 'UPDATE' and (new.bank_account_id, new.date) is distinct from (old.bank_account_id, old.date);
begin
  if v_comes then perform app.lock_books(new.company_id); end if;
  if (v_comes and app.sealed_report(new.bank_account_id, new.date) is not null or tg_op <> 'INSERT' and app.is_sealed(old))
    and app.has_finance_company(coalesce(new.company_id, old.company_id))
  then
    raise exception 'This month is reconciled and sealed. Reopen its report to change it (period_locked).'
      using errcode = 'PT409', detail = 'period_locked';
  end if;
  return coalesce(new, old);
end $$;

-- No statement tells of days to come, and a seal over them would refuse all that the bank does until an admin
-- opens it. Where the day has begun already it may be tomorrow here.
create function app.guard_seal() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if new.period_end > (now() at time zone 'utc')::date + 1 then
    raise exception 'This period isn''t over yet. Sign off what the bank''s statement tells of, up to today.' using errcode = '23514';
  end if;
  return new;
end $$;
create trigger guard_seal before update of status on public.ledgra_reconciliation_reports
  for each row when (new.status = 'signed_off' and old.status <> 'signed_off') execute function app.guard_seal();

-- A seal holds the postings of its ledger account, so the bank account stays on it.
create function app.keep_sealed_account() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.ledgra_reconciliation_reports where bank_account_id = new.id and status = 'signed_off') then
    raise exception 'Months of this account are reconciled and sealed, so its ledger account stays.' using errcode = 'PT409';
  end if;
  return new;
end $$;
create trigger keep_sealed_account before update of account_id on public.ledgra_bank_accounts
  for each row when (new.account_id <> old.account_id) execute function app.keep_sealed_account();

-- The server reads the signed statement when it checks a seal, and nobody may write that file again: it is one of
-- the company's own, and known by its digest.
create function app.guard_signed_statement() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_folder constant text := (select workspace_id || '/fiscora/bank-statements/' || id || '/' from public.ledgra_companies where id = new.company_id);
begin
  if not starts_with(new.statement_file_s3_key, v_folder) or new.statement_file_s3_key ~ '(^|/)\.{0,2}(/|$)' then
    raise exception 'The signed statement has to be one of this company''s files. Upload it again.' using errcode = '23514';
  elsif coalesce(new.statement_file_sha256, '') !~ '^[0-9a-f]{64}$' then
    raise exception 'The signed statement came without its SHA-256 digest. Upload it again.' using errcode = '23514';
  end if;
  return new;
end $$;
create trigger guard_statement before insert on public.ledgra_reconciliation_signoffs
  for each row when (new.statement_file_s3_key is not null) execute function app.guard_signed_statement();

-- A feed tells of the last months again, and some of its lines in other words than the statement that was signed.
-- What is sealed is complete, so those stay out, and hold up none of the new ones.
create or replace function public.ledgra_store_feed_lines(p_connection_id uuid, p_lines jsonb, p_status text, p_error text default null) returns integer
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_bank_feed_connections;
  v_lines jsonb;
  v_added uuid[] := '{}';
begin
  select * into v from public.ledgra_bank_feed_connections where id = p_connection_id for update;
  if v.id is null then return 0; end if;
  perform app.lock_books(v.company_id);
  select jsonb_agg(line order by n) into v_lines from jsonb_array_elements(p_lines) with ordinality l (line, n)
  where app.sealed_report(v.bank_account_id, (line ->> 'date')::date) is null;
  if v_lines is not null then v_added := app.add_bank_lines(v.bank_account_id, v_lines, true); end if;
  update public.ledgra_bank_feed_connections set status = p_status, last_error = p_error,
    last_synced_at = case when p_error is null and p_status = 'connected' then now() else last_synced_at end
  where id = v.id;
  return cardinality(v_added);
end $$;

-- What a sealed entry moved is taken back by as much as it moved, whatever the rate of another day makes of it.
create or replace function app.take_bank_lines_back(p_entry_id uuid, p_reversal_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform from public.ledgra_bank_transactions where journal_entry_id = p_entry_id for update;
  if exists (select from public.ledgra_bank_transactions t where journal_entry_id = p_entry_id and app.is_sealed(t)) then
    insert into public.ledgra_bank_transactions (company_id, bank_account_id, date, description, reference, amount, txn_type,
      contact_id, status, classification_source, journal_entry_id, from_books)
    select t.company_id, t.bank_account_id, e.date, e.description, e.reference, t.amount, case t.txn_type when 'credit' then 'debit' else 'credit' end,
      t.contact_id, 'posted', 'books', e.id, true
    from public.ledgra_bank_transactions t join public.ledgra_journal_entries e on e.id = p_reversal_id
    -- Of a pair, the posting's own line says what the entry moved.
    where t.journal_entry_id = p_entry_id and not exists (select from public.ledgra_bank_transactions where matched_to = t.id);
    return;
  end if;
  perform app.take_difference_back(t) from public.ledgra_bank_transactions t where journal_entry_id = p_entry_id and not from_books;
  delete from public.ledgra_bank_transactions where journal_entry_id = p_entry_id and from_books;
  update public.ledgra_bank_transactions
  set status = case when contra_account_id is null then 'uncategorized' else 'categorized' end,
    journal_entry_id = null, transfer_id = null, is_reconciled = false
  where journal_entry_id = p_entry_id;
end $$;
