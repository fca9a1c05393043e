-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.add_bank_lines(p_bank_account_id uuid, p_lines jsonb, p_from_feed boolean default false) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  b public.ledgra_bank_accounts;
  v_first record;
  v_last record;
  v_bad bigint;
  v_goes_on boolean;
  v_leads_on boolean;
  v_result jsonb;
begin
  -- Who brings the same file at the same moment waits here.
  perform app.lock_books(company_id) from public.ledgra_bank_accounts where id = p_bank_account_id;
  select * into strict b from public.ledgra_bank_accounts where id = p_bank_account_id for update;
  create temp table if not exists given_bank_lines (n bigint, date date, description text, amount numeric, txn_type text, reference text,
    category text, balance numeric, key text) on commit drop;
  truncate pg_temp.given_bank_lines;
  insert into pg_temp.given_bank_lines
  select n, l.date, coalesce(trim(l.description), ''), a.amount, l.txn_type, nullif(trim(l.reference), ''),
    nullif(trim(l.category), ''), l.balance, app.bank_line_key(l.date, l.txn_type, a.amount, l.description, nullif(trim(l.reference), ''))
  from jsonb_array_elements(p_lines) with ordinality x (line, n)
  cross join lateral jsonb_to_record(x.line) l (date date, description text, amount numeric, txn_type text, reference text, category text, balance numeric)
  cross join lateral (select round(l.amount, app.booked_digits(b.currency)) as amount) a;
  select min(n) into v_bad from pg_temp.given_bank_lines where date is null or amount is null or amount < 0 or txn_type is null;
  if v_bad is not null then
    raise exception 'Line % has no date or no amount. Nothing was imported.', v_bad using errcode = '23514';
  end if;

  -- A file may go on in the middle of a day, where an earlier one ended: what came before isn't in it.
  select date, balance - app.signed_sum(txn_type, amount) as balance into v_first from pg_temp.given_bank_lines order by date, n limit 1;
  v_goes_on := exists (select from public.ledgra_bank_transactions t
    where t.bank_account_id = b.id and t.date = v_first.date and t.told_balance = v_first.balance and not t.from_books);
  -- Or it ends there where a later one began.
  select date, balance into v_last from pg_temp.given_bank_lines order by date desc, n desc limit 1;
  v_leads_on := exists (select from public.ledgra_bank_transactions t
    where t.bank_account_id = b.id and t.date = v_last.date and t.told_balance - app.signed_sum(t.txn_type, t.amount) = v_last.balance
      and not t.from_books);
  with known as materialized (
    select id, date, txn_type, amount, told_balance, description, feed_imported,
      app.bank_line_key(date, txn_type, amount, description, reference) as key,
      row_number() over (partition by date, txn_type, amount, told_balance order by created_at, id) as nth
    from public.ledgra_bank_transactions
    where bank_account_id = b.id and not from_books
      and date between (select min(date) from pg_temp.given_bank_lines) and (select max(date) from pg_temp.given_bank_lines)
  ), given as materialized (
    select *, row_number() over (partition by date, txn_type, amount, balance order by n) as nth from pg_temp.given_bank_lines
  ), by_balance as materialized (
    select g.n, k.id from given g join known k
      on (k.date, k.txn_type, k.amount, k.told_balance, k.nth) = (g.date, g.txn_type, g.amount, g.balance, g.nth)
  ), others as materialized (
    select k.*, row_number() over (partition by key order by nth, id) as of_key from known k
    where not exists (select from by_balance m where m.id = k.id) and not (v_goes_on and k.date = v_first.date)
      and not (v_leads_on and k.date = v_last.date)
  ), unknown as materialized (
    select u.*, row_number() over (partition by key order by n) as of_key from given u
    where not exists (select from by_balance m where m.n = u.n)
  ), by_words as materialized (
    select u.n, o.id from unknown u join others o using (key, of_key)
  ), told_otherwise as materialized (
    -- A feed has words of its own, and a bank may say more in one file than in the other.
    select u.n from (
      select *, row_number() over (partition by date, txn_type, amount order by n) as of_day from unknown u
      where not exists (select from by_words m where m.n = u.n)) u
    join (
      select *, row_number() over (partition by date, txn_type, amount order by nth, id) as of_day from others o
      where not exists (select from by_words m where m.id = o.id)) o
      on (o.date, o.txn_type, o.amount, o.of_day) = (u.date, u.txn_type, u.amount, u.of_day)
    where o.feed_imported <> p_from_feed
      or o.description <> '' and u.description <> ''
        and (strpos(lower(o.description), lower(u.description)) > 0 or strpos(lower(u.description), lower(o.description)) > 0)
  ), new as materialized (
    select u.*, app.sealed_report(b.id, u.date) is not null as is_sealed from unknown u
    where not exists (select from by_words m where m.n = u.n) and not exists (select from told_otherwise m where m.n = u.n)
  ), added as (
    insert into public.ledgra_bank_transactions (company_id, bank_account_id, date, description, amount, txn_type, reference, category,
      told_balance, feed_imported)
    select b.company_id, b.id, date, description, amount, txn_type, reference, category, balance, p_from_feed from new
    where not is_sealed order by n
    returning id
  )
  select jsonb_build_object('added', (select coalesce(jsonb_agg(id), '[]') from added),
    'sealed', (select coalesce(jsonb_agg(jsonb_build_object('date', date, 'description', description, 'amount', amount, 'txn_type', txn_type) order by n), '[]')
      from new where is_sealed))
  into v_result;
  return v_result;
end $$;
set check_function_bodies = on;
-- End of the functions.
