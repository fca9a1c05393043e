-- What the bank said the account held after the line; nothing where it left that out. Two equal payments on one
-- day are told apart by it, and a line that the bank words differently is known by it.
alter table public.ledgra_bank_transactions add column told_balance numeric;
alter table public.ledgra_bank_statement_lines alter column balance drop not null, alter column balance drop default;
-- A balance that was left out had become 0, which doesn't follow from the lines around it.
update public.ledgra_bank_statement_lines l set balance = null
from (select id, lag(balance) over w + amount as before, lead(balance) over w - lead(amount) over w as after
  from public.ledgra_bank_statement_lines window w as (partition by statement_id order by line_number, id)) near
where near.id = l.id and l.balance = 0 and coalesce(near.before, near.after) is distinct from 0;

-- The account's files show money in and out the other way round, as many cards do.
alter table public.ledgra_bank_accounts add column statement_inverted boolean;
-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.add_bank_lines(uuid,jsonb,boolean);

create or replace function app.import_record(p_company_id uuid, p_kind text, p_record jsonb) returns text
language plpgsql security definer set search_path = '' as $$
begin
  case p_kind
  when 'accounts' then
    insert into public.ledgra_accounts (company_id, code, name, account_type, sub_type, description)
    select p_company_id, nullif(trim(code), ''), name, account_type, sub_type, description
    from jsonb_to_record(p_record) r (code text, name text, account_type text, sub_type text, description text)
    where not exists (select from public.ledgra_accounts a where a.company_id = p_company_id and case when trim(r.code) <> ''
      then lower(trim(a.code)) = lower(trim(r.code)) else lower(trim(a.name)) = lower(trim(r.name)) end);
  when 'contacts' then
    insert into public.ledgra_contacts (company_id, name, contact_type, email, phone, company_name, tax_id, payment_terms, currency, notes)
    select p_company_id, trim(name), contact_type, email, phone, company_name, tax_id, payment_terms, currency, notes
    from jsonb_to_record(p_record) r (name text, contact_type text, email text, phone text, company_name text, tax_id text,
      payment_terms integer, currency text, notes text)
    where not exists (select from public.ledgra_contacts c where c.company_id = p_company_id and lower(c.name) = lower(trim(r.name)));
  else
    insert into public.ledgra_items (company_id, name, sku, description, item_type, unit_price, cost_price, track_inventory)
    select p_company_id, trim(name), sku, description, item_type, unit_price, cost_price, coalesce(track_inventory, false)
    from jsonb_to_record(p_record) r (name text, sku text, description text, item_type text, unit_price numeric, cost_price numeric,
      track_inventory boolean)
    where not exists (select from public.ledgra_items i where i.company_id = p_company_id and lower(i.name) = lower(trim(r.name)));
  end case;
  return case when found then null else 'already exists' end;
end $$;

create or replace function public.ledgra_import_bank_lines(p_bank_account_id uuid, p_lines jsonb, p_statement jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  b public.ledgra_bank_accounts;
  v_lines jsonb;
  v_added int;
  v_id uuid;
  v_first date;
  v_last date;
begin
  select * into b from public.ledgra_bank_accounts where id = p_bank_account_id;
  perform app.require_finance(b.company_id, 'banking.edit');
  if jsonb_array_length(p_lines) not between 1 and 20000 then
    raise exception 'A statement has 1 to 20,000 lines. Split a longer one.' using errcode = '22023';
  end if;
  v_lines := app.add_bank_lines(b.id, p_lines);
  v_added := jsonb_array_length(v_lines -> 'added');
  insert into public.ledgra_bank_statements (company_id, bank_account_id, file_name, account_holder, account_number, currency, line_count, added_count)
  values (b.company_id, b.id, coalesce(p_statement ->> 'file_name', 'Statement'), nullif(p_statement ->> 'account_holder', ''),
    nullif(p_statement ->> 'account_number', ''), coalesce(nullif(p_statement ->> 'currency', ''), b.currency), jsonb_array_length(p_lines), v_added)
  returning id into v_id;
  insert into public.ledgra_bank_statement_lines (company_id, statement_id, line_number, date, value_date, reference_number, description, amount, balance)
  select b.company_id, v_id, n, l.date, l.value_date, nullif(trim(l.reference), ''), nullif(trim(l.description), ''),
    case l.txn_type when 'credit' then l.amount else -l.amount end, l.balance
  from jsonb_array_elements(p_lines) with ordinality x (line, n)
  cross join lateral jsonb_to_record(x.line) l (date date, value_date date, reference text, description text, amount numeric, txn_type text, balance numeric);
  update public.ledgra_bank_accounts set statement_inverted = (p_statement ->> 'inverted')::boolean
  where id = b.id and p_statement ? 'inverted' and statement_inverted is distinct from (p_statement ->> 'inverted')::boolean;
  if p_statement ->> 'closing_balance' is not null then
    select max((line ->> 'date')::date) into v_last from jsonb_array_elements(p_lines) line;
    select min(date) into v_first from public.ledgra_bank_transactions where bank_account_id = b.id and not from_books;
    -- The bank doesn't know yet what the books alone tell of since its first line.
    update public.ledgra_bank_accounts set balance = (p_statement ->> 'closing_balance')::numeric + coalesce((
      select sum(case txn_type when 'credit' then amount else -amount end) from public.ledgra_bank_transactions
      where bank_account_id = b.id and status <> 'excluded' and (date > v_last or from_books and date >= v_first)), 0)
    where id = b.id;
  end if;
  return v_lines || jsonb_build_object('statement_id', v_id, 'known', jsonb_array_length(p_lines) - v_added - jsonb_array_length(v_lines -> 'sealed'));
end $$;

select app.offer('public.ledgra_import_bank_lines(uuid,jsonb,jsonb)', 'authenticated');

create or replace function public.ledgra_store_feed_lines(p_connection_id uuid, p_lines jsonb, p_status text, p_error text default null) returns integer
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_bank_feed_connections;
  v_lines jsonb;
  v_added int := 0;
begin
  select * into v from public.ledgra_bank_feed_connections where id = p_connection_id for update;
  if v.id is null then return 0; end if;
  perform app.lock_books(v.company_id);
  select jsonb_agg(line order by n) into v_lines from jsonb_array_elements(p_lines) with ordinality l (line, n)
  where (line ->> 'date')::date >= coalesce((
    select max(l.date) from public.ledgra_bank_statements s join public.ledgra_bank_statement_lines l on l.statement_id = s.id
    where s.bank_account_id = v.bank_account_id), '-infinity');
  if v_lines is not null then v_added := jsonb_array_length(app.add_bank_lines(v.bank_account_id, v_lines, true) -> 'added'); end if;
  update public.ledgra_bank_feed_connections set status = p_status, last_error = p_error,
    last_synced_at = case when p_error is null and p_status = 'connected' then now() else last_synced_at end
  where id = v.id;
  return v_added;
end $$;

select app.offer('public.ledgra_store_feed_lines(uuid,jsonb,text,text)', 'service_role');

create or replace function app.add_bank_lines(p_bank_account_id uuid, p_lines jsonb, p_from_feed boolean default false) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  b public.ledgra_bank_accounts;
  v_first record;
  v_bad bigint;
  v_goes_on boolean;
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

create or replace function app.told_balances(p_bank_account_id uuid)
returns table (date date, uploaded_at timestamptz, line_number int, amount numeric, balance numeric)
language sql stable security definer set search_path = '' as $$
  -- Many banks tell it once a day: the lines between follow from their amounts.
  with lines as (
    select l.statement_id, l.date, s.uploaded_at, l.line_number, l.amount, l.balance, sum(l.amount) over w as moved, count(l.balance) over w as told
    from public.ledgra_bank_statements s join public.ledgra_bank_statement_lines l on l.statement_id = s.id
    where s.bank_account_id = p_bank_account_id
    window w as (partition by s.id order by l.line_number, l.id)
  ), starts as (select statement_id, told, balance - moved as start from lines where balance is not null)
  select l.date, l.uploaded_at, l.line_number, l.amount, s.start + l.moved
  from lines l join starts s on s.statement_id = l.statement_id and s.told = greatest(l.told, 1)
$$;
set check_function_bodies = on;
-- End of the functions.
