-- People classify lines and leave them out. That one is posted, matched or signed off follows from what was
-- done, and functions write it; what the bank said stays as it was once it is in the books.
create or replace function app.guard_bank_line() returns trigger language plpgsql set search_path = '' as $$
declare
  v_told constant text[] := '{bank_account_id,date,amount,txn_type,contra_account_id,contact_id,tax_rate_id,status}';
  v_written constant text[] := '{journal_entry_id,matched_to,from_books,is_taken_back,transfer_id,reconciliation_report_id,told_balance,feed_imported}';
  v_new constant jsonb := to_jsonb(new);
  v_old constant jsonb := case tg_op when 'INSERT' then '{"from_books": false, "is_taken_back": false, "feed_imported": false}' else to_jsonb(old) end;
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

-- What someone enters as a balance is where the account stands; each line that counts moves it on.
create or replace function app.follow_bank_balance() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    update public.ledgra_bank_accounts b set balance = b.balance + moved.amount from (
      select bank_account_id, sum(case txn_type when 'credit' then amount else -amount end) as amount
      from new_lines where status <> 'excluded' group by 1) moved
    where b.id = moved.bank_account_id;
  elsif tg_op = 'DELETE' then
    update public.ledgra_bank_accounts b set balance = b.balance - moved.amount from (
      select bank_account_id, sum(case txn_type when 'credit' then amount else -amount end) as amount
      from old_lines where status <> 'excluded' group by 1) moved
    where b.id = moved.bank_account_id;
  else
    update public.ledgra_bank_accounts b set balance = b.balance + moved.amount from (
      select bank_account_id, sum(amount) as amount from (
        select bank_account_id, case txn_type when 'credit' then amount else -amount end as amount from new_lines where status <> 'excluded'
        union all
        select bank_account_id, case txn_type when 'credit' then -amount else amount end from old_lines where status <> 'excluded') l
      group by 1 having sum(amount) <> 0) moved
    where b.id = moved.bank_account_id;
  end if;
  return null;
end $$;

-- Refuses a line that is in the books already or stays out of them.
create or replace function app.require_open_line(v public.ledgra_bank_transactions) returns void
language plpgsql immutable set search_path = '' as $$
begin
  if v.status = 'reconciled' or v.is_reconciled then
    raise exception 'Reconciled — already in ledger' using errcode = 'PT409', detail = 'status';
  elsif v.journal_entry_id is not null or v.status = 'posted' then
    raise exception 'Already posted' using errcode = 'PT409', detail = 'status';
  elsif v.status = 'excluded' or v.matched_to is not null then
    raise exception 'Excluded from books' using errcode = 'PT409', detail = 'status';
  end if;
end $$;

-- p_transfer: from_bank_account_id, to_bank_account_id, transfer_date, amount; where they apply reference, memo, and
-- from_line_id and to_line_id, the bank's own lines of this movement.
create or replace function public.ledgra_transfer(p_company_id uuid, p_transfer jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'banking.post');
  return app.transfer(p_company_id, p_transfer);
end $$;
select app.offer('public.ledgra_transfer(uuid,jsonb)', 'authenticated');

-- Posts a line with the journal lines that someone or a rule worked out for it. They balance, and they move
-- on the bank's ledger account just what the bank says; the rate is that of the day.
create or replace function app.post_bank_line(
  p_id uuid, p_lines jsonb, p_description text default null, p_reference text default null, p_notes text default null
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v constant public.ledgra_bank_transactions := app.take_bank_line(p_id);
  b public.ledgra_bank_accounts;
  v_other public.ledgra_bank_accounts;
  v_base constant text := (select base_currency from public.ledgra_companies where id = v.company_id);
  v_receivables constant uuid := app.posting_account(v.company_id, 'receivables');
  v_payables constant uuid := app.posting_account(v.company_id, 'payables');
  v_sum record;
  v_owed record;
  v_entry jsonb;
  v_id uuid;
begin
  perform app.require_open_line(v);
  select * into strict b from public.ledgra_bank_accounts where id = v.bank_account_id;
  select count(*) as count, sum(l.debit) as debit, sum(l.credit) as credit, coalesce(bool_or(l.debit < 0 or l.credit < 0), false) as is_below_zero,
    coalesce(sum(l.debit - l.credit) filter (where account_id = b.account_id), 0) as moved,
    (array_agg(account_id order by l.debit + l.credit desc) filter (where account_id <> b.account_id))[1] as contra,
    (array_agg(contact_id) filter (where contact_id is not null))[1] as contact_id
  into v_sum from jsonb_array_elements(p_lines) line
  cross join lateral (select (line ->> 'account_id')::uuid as account_id, coalesce((line ->> 'debit')::numeric, 0) as debit,
    coalesce((line ->> 'credit')::numeric, 0) as credit, (line ->> 'contact_id')::uuid as contact_id) l;
  if v_sum.count not between 2 and 100 or v_sum.is_below_zero or v_sum.debit <> v_sum.credit then
    raise exception 'Journal entry is unbalanced (Dr % vs Cr %).', to_char(coalesce(v_sum.debit, 0), 'FM999999999999990.00'),
      to_char(coalesce(v_sum.credit, 0), 'FM999999999999990.00') using errcode = '23514';
  elsif v_sum.moved <> (case v.txn_type when 'credit' then v.amount else -v.amount end) then
    raise exception 'The entry has to move % on the bank''s ledger account, as the line does.', to_char(v.amount, 'FM999999999999990.00')
      using errcode = '23514';
  end if;
  v_entry := jsonb_strip_nulls(jsonb_build_object('date', v.date, 'reference', coalesce(nullif(trim(p_reference), ''), v.reference),
    'description', left(coalesce(nullif(trim(p_description), ''), nullif(trim(v.description), ''), 'Bank ' || v.txn_type), 240),
    'notes', nullif(trim(p_notes), ''), 'source_type', 'bank_txn', 'source_id', v.id, 'currency', b.currency,
    'exchange_rate', case when b.currency <> v_base then app.known_rate(v.company_id, b.currency, v.date) end));

  -- Money between two accounts of the company is one movement with a line at either bank.
  select * into v_other from public.ledgra_bank_accounts where company_id = v.company_id and id <> b.id
    and account_id in (select (line ->> 'account_id')::uuid from jsonb_array_elements(p_lines) line) limit 1;
  -- What customers owe and what suppliers are owed stands in invoices and bills, not in the ledger alone.
  select case when a.id = v_receivables or a.sub_type = 'accounts_receivable' then 'invoice' else 'bill' end as kind
  into v_owed from public.ledgra_accounts a
  where a.company_id = v.company_id and a.id in (select (line ->> 'account_id')::uuid from jsonb_array_elements(p_lines) line)
    and (a.sub_type in ('accounts_receivable', 'accounts_payable') or a.id in (v_receivables, v_payables)) limit 1;
  if (v_other.id is not null or v_owed.kind is not null) and v_sum.count > 2 then
    raise exception 'Take the tax rate off: tax stands on the invoice or bill, and a transfer has none.' using errcode = '23514';
  elsif v_other.id is not null then
    return (app.transfer(v.company_id, jsonb_build_object('from_bank_account_id', case v.txn_type when 'debit' then b.id else v_other.id end,
      'to_bank_account_id', case v.txn_type when 'debit' then v_other.id else b.id end, 'transfer_date', v.date, 'amount', v.amount,
      'reference', v.reference, 'memo', coalesce(nullif(trim(p_notes), ''), v.description),
      case v.txn_type when 'debit' then 'from_line_id' else 'to_line_id' end, v.id)) ->> 'journal_entry_id')::uuid;
  elsif v_owed.kind = 'invoice' and v.txn_type = 'debit' then
    raise exception 'Money that goes back to a customer belongs to a credit note or retainer. Refund it there, and match this line with it.'
      using errcode = '23514';
  elsif v_owed.kind = 'bill' and v.txn_type = 'credit' then
    raise exception 'Money that a supplier gives back pays no bill. Post it to the account of the cost.' using errcode = '23514';
  elsif v_owed.kind is not null then
    v_id := app.settle_with_bank_line(v, b, v_owed.kind, v_sum.contact_id, v_entry);
  else
    v_id := app.post_entry(v.company_id, v_entry, (
      select jsonb_agg(jsonb_strip_nulls(jsonb_build_object('account_id', line -> 'account_id', 'debit', line -> 'debit', 'credit', line -> 'credit',
        'description', line -> 'description', 'contact_id', line -> 'contact_id', 'tax_rate_id', line -> 'tax_rate_id',
        'tax_amount', line -> 'tax_amount')) order by n)
      from jsonb_array_elements(p_lines) with ordinality l (line, n)));
  end if;
  update public.ledgra_bank_transactions set status = 'posted', journal_entry_id = v_id,
    contra_account_id = coalesce(contra_account_id, v_sum.contra), contact_id = coalesce(contact_id, v_sum.contact_id)
  where id = v.id;
  return v_id;
end $$;

create or replace function public.ledgra_post_bank_txn(
  p_txn_id uuid, p_lines jsonb, p_description text default null, p_reference text default null, p_notes text default null
) returns uuid language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_finance((select company_id from public.ledgra_bank_transactions where id = p_txn_id), 'banking.post');
  return app.post_bank_line(p_txn_id, p_lines, p_description, p_reference, p_notes);
end $$;
select app.offer('public.ledgra_post_bank_txn(uuid,jsonb,text,text,text)', 'authenticated');

-- Many pairs, each by itself: line_id and candidate_id. Answers how many were tied.
create or replace function public.ledgra_match_bank_pairs(p_company_id uuid, p_pairs jsonb) returns integer
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_count int := 0;
begin
  perform app.require_finance(p_company_id, 'banking.edit');
  if jsonb_array_length(p_pairs) > 2000 then raise exception 'At most 2,000 pairs are matched at once.' using errcode = '22023'; end if;
  perform app.lock_books(p_company_id);
  for v in select * from jsonb_to_recordset(p_pairs) x (line_id uuid, candidate_id uuid) loop
    begin
      perform public.ledgra_match_bank_lines(v.line_id, v.candidate_id);
      v_count := v_count + 1;
    exception when others then
      -- Someone has taken one of the two since they were compared.
      null;
    end;
  end loop;
  return v_count;
end $$;
select app.offer('public.ledgra_match_bank_pairs(uuid,jsonb)', 'authenticated');

-- Many lines, each by itself: one that is refused says why and holds up none of the others.
create or replace function public.ledgra_post_bank_txns(p_company_id uuid, p_items jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v jsonb;
  v_results jsonb := '[]';
begin
  perform app.require_finance(p_company_id, 'banking.post');
  if jsonb_array_length(p_items) > 500 then raise exception 'At most 500 lines are posted at once.' using errcode = '22023'; end if;
  perform app.lock_books(p_company_id);
  for v in select * from jsonb_array_elements(p_items) loop
    begin
      if not exists (select from public.ledgra_bank_transactions where id = (v ->> 'txn_id')::uuid and company_id = p_company_id) then
        raise exception 'Bank line not found' using errcode = 'PT404';
      end if;
      perform app.post_bank_line((v ->> 'txn_id')::uuid, v -> 'lines', v ->> 'description', v ->> 'reference', v ->> 'notes');
      v_results := v_results || jsonb_build_object('txnId', v -> 'txn_id', 'ok', true);
    exception when others then
      v_results := v_results || jsonb_build_object('txnId', v -> 'txn_id', 'ok', false, 'error', sqlerrm);
    end;
  end loop;
  return v_results;
end $$;
select app.offer('public.ledgra_post_bank_txns(uuid,jsonb)', 'authenticated');

-- A part of the list, whatever its length, with the rule that decided about a line and what the accounts held
-- after the first one. Who filters by anything
-- but account and day sees lines with gaps between them, and no balances.
--
-- p_filter: bank_account_id, from, to, statuses, txn_type, search.
create or replace function public.ledgra_bank_lines(p_company_id uuid, p_filter jsonb default '{}', p_offset int default 0, p_limit int default 100)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  v_account constant uuid := nullif(p_filter ->> 'bank_account_id', '');
  v_from constant date := coalesce(nullif(p_filter ->> 'from', '')::date, '-infinity');
  v_to constant date := coalesce(nullif(p_filter ->> 'to', '')::date, 'infinity');
  v_statuses constant text[] := (select array_agg(s) from jsonb_array_elements_text(app.list(p_filter -> 'statuses')) s);
  v_type constant text := nullif(p_filter ->> 'txn_type', '');
  v_search constant text := '%' || replace(replace(replace(nullif(trim(p_filter ->> 'search'), ''), '\', '\\'), '%', '\%'), '_', '\_') || '%';
  v_scope constant text := case when v_account is null then 'company_id = $1' else 'company_id = $1 and bank_account_id = $2' end;
  v_where constant text := v_scope || ' and matched_to is null and date between $3 and $4'
    || case when v_statuses is not null then ' and status = any ($5)' else '' end
    || case when v_type is not null then ' and txn_type = $6' else '' end
    || case when v_search is not null then ' and (description ilike $7 or reference ilike $7 or category ilike $7 or amount::text like $7)' else '' end;
  v_has_balances constant boolean := v_statuses is null and v_type is null and v_search is null;
  v_rows jsonb;
  v_held jsonb;
  v_count bigint;
begin
  perform app.require_finance(p_company_id, 'banking.view');
  -- The first part tells how many there are; whoever scrolls on knows it.
  if p_offset = 0 then
    execute 'select count(*) from public.ledgra_bank_transactions where ' || v_where
    into v_count using p_company_id, v_account, v_from, v_to, v_statuses, v_type, v_search;
  end if;
  execute 'select coalesce(jsonb_agg(to_jsonb(t) || jsonb_build_object(
      ''is_matched'', exists (select from public.ledgra_bank_transactions m where m.matched_to = t.id),
      ''rule'', case when classification_source = ''rule'' then (
        select jsonb_build_object(''name'', r.name, ''reason'', a.reason) from public.ledgra_bank_rule_applications a
        left join public.ledgra_bank_rules r on r.id = a.rule_id where a.transaction_id = t.id order by a.applied_at desc limit 1) end)
      order by date desc, created_at desc, id desc), ''[]'') from (
      select * from public.ledgra_bank_transactions where ' || v_where || '
      order by date desc, created_at desc, id desc offset $8 limit $9) t'
  into v_rows using p_company_id, v_account, v_from, v_to, v_statuses, v_type, v_search, greatest(p_offset, 0), least(p_limit, 500);
  if v_has_balances and v_rows <> '[]' then
    -- What the accounts hold now, without what came after the first of these lines.
    execute 'select jsonb_object_agg(b.id, b.balance - coalesce(l.later, 0)) from public.ledgra_bank_accounts b
      left join (select bank_account_id, sum(case txn_type when ''credit'' then amount else -amount end) as later
        from public.ledgra_bank_transactions
        where ' || v_scope || ' and status <> ''excluded'' and date >= $3 and (date, created_at, id) > ($3, $4, $5) group by 1) l on l.bank_account_id = b.id
      where b.company_id = $1' || case when v_account is null then '' else ' and b.id = $2' end
    into v_held using p_company_id, v_account, (v_rows #>> '{0,date}')::date, (v_rows #>> '{0,created_at}')::timestamptz, (v_rows #>> '{0,id}')::uuid;
  end if;
  return jsonb_build_object('count', v_count, 'rows', v_rows, 'held', v_held);
end $$;
select app.offer('public.ledgra_bank_lines(uuid,jsonb,integer,integer)', 'authenticated');

-- How many lines wait for what, by account.
create or replace function public.ledgra_bank_line_counts(p_company_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'banking.view');
  return (select coalesce(jsonb_agg(jsonb_build_object('bank_account_id', bank_account_id, 'status', status, 'count', count)), '[]') from (
    select bank_account_id, status, count(*) as count from public.ledgra_bank_transactions
    where company_id = p_company_id and status in ('uncategorized', 'ai_suggested', 'categorized') group by 1, 2) c);
end $$;
select app.offer('public.ledgra_bank_line_counts(uuid)', 'authenticated');

-- By what a line is known when its file, or one that overlaps it, comes again.
create or replace function app.bank_line_key(p_date date, p_txn_type text, p_amount numeric, p_description text, p_reference text) returns text
language sql immutable set search_path = '' as $$
  select concat_ws('|', p_date - date '2000-01-01', p_txn_type, trim_scale(p_amount),
    lower(regexp_replace(trim(p_description), '\s+', ' ', 'g')), lower(trim(p_reference)))
$$;

-- Adds the lines that an account doesn't have yet, and answers {"added": ids, "sealed": lines}: what belongs to a
-- sealed month stays out. A line is known by its day, its amount and the balance that the bank tells behind it, however
-- it is worded; else by its words, and of equal ones there are as many as the file has more of.
--
-- p_lines: in the order in which things happened, with date, amount (never below 0), txn_type, description, reference,
--   category and balance.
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

create or replace function public.ledgra_apply_bank_rules(p_company_id uuid, p_items jsonb, p_source text default 'manual') returns jsonb
language plpgsql security definer set search_path = '' as $$
begin
  return app.apply_bank_rules(p_company_id, p_items, case p_source when 'auto' then 'auto' else 'manual' end);
end $$;
select app.offer('public.ledgra_apply_bank_rules(uuid,jsonb,text)', 'authenticated');

-- What a report of a period speaks of: all that the bank told in it, and the postings that someone saw on the
-- statement. A posting that the bank hasn't told of yet, such as a cheque on its way, waits for a later month.
create or replace function app.lines_to_reconcile(p_bank_account_id uuid, p_start date, p_end date)
returns setof public.ledgra_bank_transactions language sql stable security definer set search_path = '' as $$
  select * from public.ledgra_bank_transactions
  where bank_account_id = p_bank_account_id and date <= p_end and reconciliation_report_id is null and matched_to is null and not is_taken_back
    and case when from_books then is_reconciled else date >= p_start end
$$;

create or replace function app.statement_file(p_key text, p_name text, p_sha256 text, p_size bigint) returns jsonb
language sql immutable set search_path = '' as $$
  select jsonb_build_object('key', p_key, 'name', p_name, 'sha256', lower(p_sha256), 'size', p_size)
$$;

-- The whole in one step: the chosen lines were seen at the bank, and their period is signed off.
create or replace function public.ledgra_finalize_reconciliation(
  p_bank_account_id uuid, p_period_start date, p_period_end date, p_opening_balance numeric, p_closing_balance numeric,
  p_signature_name text, p_notes text default null, p_txn_ids uuid[] default '{}', p_statement_file_s3_key text default null,
  p_statement_file_name text default null, p_statement_file_sha256 text default null, p_statement_file_size_bytes bigint default null
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  r public.ledgra_reconciliation_reports;
  v_seen int;
begin
  perform app.require_finance((select company_id from public.ledgra_bank_accounts where id = p_bank_account_id), 'banking.approve');
  r := app.make_reconciliation_report(p_bank_account_id, p_period_start, p_period_end, p_opening_balance, p_closing_balance);
  update public.ledgra_bank_transactions set is_reconciled = true
  where id = any (p_txn_ids) and bank_account_id = p_bank_account_id and date <= p_period_end and matched_to is null
    and reconciliation_report_id is null and not is_taken_back;
  get diagnostics v_seen = row_count;
  if v_seen < cardinality(p_txn_ids) then
    raise exception 'Some of the chosen lines have changed. Look at them again.' using errcode = 'PT409', detail = 'changed';
  end if;
  perform app.seal_report(r.id, p_signature_name, p_notes,
    app.statement_file(p_statement_file_s3_key, p_statement_file_name, p_statement_file_sha256, p_statement_file_size_bytes));
  return r.id;
end $$;
select app.offer('public.ledgra_finalize_reconciliation(uuid,date,date,numeric,numeric,text,text,uuid[],text,text,text,bigint)', 'authenticated');

-- A posting that the bank hadn't told of when its month was sealed is in no report yet: it can still be matched,
-- seen at the bank or taken back.
create or replace function app.is_sealed(v public.ledgra_bank_transactions) returns boolean
language sql stable security definer set search_path = '' as $$
  select case
    when v.from_books then exists (
      select from public.ledgra_reconciliation_reports where id = v.reconciliation_report_id and status = 'signed_off')
    else app.sealed_report(v.bank_account_id, v.date) is not null
  end
$$;

-- What a bank's line and its posting differ by, within the company's tolerance, is posted with their match and
-- taken back with it.
create or replace function app.take_difference_back(v public.ledgra_bank_transactions) returns void
language plpgsql security definer set search_path = '' as $$
declare e public.ledgra_journal_entries;
begin
  select * into e from public.ledgra_journal_entries where id = app.entry_of(v.company_id, 'bank_txn', v.id, 'difference');
  if e.id is null then return; end if;
  perform app.take_entry_back(e.id);
end $$;

create or replace function public.ledgra_match_bank_lines(p_line_id uuid, p_candidate_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_bank_transactions;
  c public.ledgra_bank_transactions;
  b record;
  v_more numeric;
  v_rounding uuid;
begin
  perform app.require_finance((select company_id from public.ledgra_bank_transactions where id = p_line_id), 'banking.edit');
  v := app.take_bank_line(p_line_id);
  c := app.take_bank_line(p_candidate_id);
  perform app.require_open_line(v);
  if v.from_books or not c.from_books then
    raise exception 'A bank''s line is matched with one that the books wrote.' using errcode = '23514';
  elsif c.is_taken_back then
    raise exception 'That posting was taken back.' using errcode = 'PT409', detail = 'taken_back';
  elsif c.matched_to is not null or c.journal_entry_id is null or c.status <> 'posted' or c.is_reconciled then
    raise exception 'That posting is matched already.' using errcode = 'PT409', detail = 'matched';
  elsif (v.bank_account_id, v.txn_type) is distinct from (c.bank_account_id, c.txn_type) then
    raise exception 'Both lines have to be of the same account and direction.' using errcode = '23514';
  elsif v.amount <> c.amount then
    select a.account_id, a.currency, o.base_currency, o.settings into b
    from public.ledgra_bank_accounts a join public.ledgra_companies o on o.id = a.company_id where a.id = v.bank_account_id;
    if abs(v.amount - c.amount) > app.setting('fiscora', b.settings, 'banking', 'reconciliation_tolerance_amount')::numeric then
      raise exception 'These amounts differ by more than the tolerance of the banking defaults.' using errcode = '23514';
    end if;
    perform app.require_finance(v.company_id, 'banking.post');
    v_rounding := app.account_by_code(v.company_id, app.setting('fiscora', b.settings, 'banking', 'default_rounding_account'));
    if v_rounding is null then
      raise exception 'Choose an account for rounding in the banking defaults, where the difference goes.' using errcode = '23514';
    end if;
    v_more := app.signed_sum(v.txn_type, v.amount - c.amount);
    perform app.post_entry(v.company_id, jsonb_strip_nulls(jsonb_build_object('date', v.date, 'description', 'Difference of a matched bank line',
        'reference', v.reference, 'source_type', 'bank_txn', 'source_id', v.id, 'source_step', 'difference', 'currency', b.currency,
        'exchange_rate', case when b.currency <> b.base_currency then app.known_rate(v.company_id, b.currency, v.date) end)),
      jsonb_build_array(jsonb_build_object('account_id', b.account_id, case when v_more > 0 then 'debit' else 'credit' end, abs(v_more)),
        jsonb_build_object('account_id', v_rounding, case when v_more > 0 then 'credit' else 'debit' end, abs(v_more))));
  end if;
  update public.ledgra_bank_transactions set status = 'excluded', matched_to = v.id where id = c.id;
  update public.ledgra_bank_transactions set status = 'posted', journal_entry_id = c.journal_entry_id, transfer_id = c.transfer_id
  where id = v.id;
end $$;
select app.offer('public.ledgra_match_bank_lines(uuid,uuid)', 'authenticated');

create or replace function app.unmatch_bank_line(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v constant public.ledgra_bank_transactions := app.take_bank_line(p_id);
  v_candidate constant uuid := (select id from public.ledgra_bank_transactions where matched_to = p_id);
begin
  if v_candidate is null then
    raise exception 'This line isn''t matched.' using errcode = 'PT409', detail = 'status';
  elsif v.is_reconciled then
    raise exception 'Reconciled — unreconcile first' using errcode = 'PT409', detail = 'status';
  end if;
  perform app.take_bank_line(v_candidate);
  perform app.take_difference_back(v);
  update public.ledgra_bank_transactions set journal_entry_id = null, transfer_id = null,
    status = case when contra_account_id is null then 'uncategorized' else 'categorized' end
  where id = p_id;
  update public.ledgra_bank_transactions set status = 'posted', matched_to = null where id = v_candidate;
end $$;

create or replace function app.take_bank_line(p_id uuid) returns public.ledgra_bank_transactions
language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_bank_transactions;
begin
  perform app.lock_books(company_id) from public.ledgra_bank_transactions where id = p_id;
  select * into v from public.ledgra_bank_transactions where id = p_id for update;
  if v.id is null then raise exception 'Bank line not found' using errcode = 'PT404'; end if;
  if app.is_sealed(v) then
    raise exception 'This month is reconciled and sealed. Reopen its report to change it (period_locked).'
      using errcode = 'PT409', detail = 'period_locked';
  end if;
  return v;
end $$;

create or replace function app.require_banking(p_company_id uuid) returns void language plpgsql stable security definer set search_path = '' as $$
begin
  if auth.role() is distinct from 'service_role' then perform app.require_finance(p_company_id, 'banking.view'); end if;
end $$;

-- The open invoices or bills that a bank's line can pay, in the order in which it does: those that it names, then
-- one of just its amount, then the oldest.
create or replace function app.open_documents(v public.ledgra_bank_transactions, p_currency text, p_kind text, p_contact_id uuid)
returns table (id uuid, number text, contact_id uuid, amount_due numeric, is_named boolean, place bigint)
language sql stable security definer set search_path = '' as $$
  select d.id, d.number, d.contact_id, d.amount_due, d.is_named,
    row_number() over (order by d.is_named desc, d.amount_due = v.amount desc, d.issue_date, d.created_at, d.id)
  from (
    select i.id, invoice_number as number, i.contact_id, i.amount_due, i.issue_date, i.created_at,
      app.names_document(concat_ws(' ', v.description, v.reference), invoice_number) as is_named
    from public.ledgra_invoices i where p_kind = 'invoice' and i.company_id = v.company_id and i.currency = p_currency
      and i.amount_due > 0 and i.status in ('sent', 'viewed', 'partial') and (p_contact_id is null or i.contact_id = p_contact_id)
    union all
    select b.id, bill_number, b.contact_id, b.amount_due, b.issue_date, b.created_at,
      app.names_document(concat_ws(' ', v.description, v.reference), bill_number)
    from public.ledgra_bills b where p_kind = 'bill' and b.company_id = v.company_id and b.currency = p_currency
      and b.amount_due > 0 and b.status in ('awaiting_payment', 'partial') and (p_contact_id is null or b.contact_id = p_contact_id)) d
$$;

-- As ledgra_post_bank_txn; what the contact paid, or was paid, beyond all that is open stays as their credit.
create or replace function public.ledgra_post_bank_txn_with_credit(
  p_txn_id uuid, p_lines jsonb, p_description text default null, p_reference text default null, p_notes text default null
) returns uuid language plpgsql security definer set search_path = '' as $$
declare v_entry uuid;
begin
  perform app.require_finance((select company_id from public.ledgra_bank_transactions where id = p_txn_id), 'banking.post');
  perform set_config('app.keeps_credit', 'on', true);
  v_entry := app.post_bank_line(p_txn_id, p_lines, p_description, p_reference, p_notes);
  perform set_config('app.keeps_credit', '', true);
  return v_entry;
end $$;
select app.offer('public.ledgra_post_bank_txn_with_credit(uuid,jsonb,text,text,text)', 'authenticated');

-- Undoes what was done with a line: its pair is parted, or its entry reversed with the payments and credits it
-- made. The reversal stands on the entry's own day where that is open, so that no month shows the mistake.
create or replace function public.ledgra_unpost_bank_txn(p_txn_id uuid, p_reason text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  c record;
  v public.ledgra_bank_transactions;
  e public.ledgra_journal_entries;
begin
  perform app.require_finance((select company_id from public.ledgra_bank_transactions where id = p_txn_id), 'banking.post');
  v := app.take_bank_line(p_txn_id);
  for c in
    select 'retainer' as kind, id from public.ledgra_retainers where bank_line_id = v.id and status <> 'void'
    union all select 'vendor_credit', id from public.ledgra_vendor_credits where bank_line_id = v.id and status <> 'void'
  loop
    perform app.move_document(c.kind, c.id, 'void', jsonb_strip_nulls(jsonb_build_object('reason', p_reason,
      'date', case when app.closed_because(v.company_id, v.date) is null then v.date end)));
  end loop;

  v := app.take_bank_line(p_txn_id);
  if v.is_reconciled or v.status = 'reconciled' then
    raise exception 'Reconciled — unreconcile first' using errcode = 'PT409', detail = 'status';
  elsif v.journal_entry_id is null or v.matched_to is not null then
    raise exception 'This line isn''t posted.' using errcode = 'PT409', detail = 'status';
  elsif exists (select from public.ledgra_bank_transactions where matched_to = v.id) then
    perform app.unmatch_bank_line(v.id);
    return;
  end if;
  select * into strict e from public.ledgra_journal_entries where id = v.journal_entry_id;
  if e.source_type not in ('bank_txn', 'bank_transfer') then
    raise exception 'This line came with entry %. Take that back where it was recorded, and the line goes with it.',
      coalesce(e.entry_number, '"' || e.description || '"') using errcode = 'PT409', detail = 'elsewhere';
  end if;
  -- A transfer's other line may be in a month that is sealed.
  perform app.take_bank_line(id) from public.ledgra_bank_transactions where journal_entry_id = e.id and id <> v.id;
  if exists (select from public.ledgra_bank_transactions where journal_entry_id = e.id and is_reconciled) then
    raise exception 'The other line of this transfer is reconciled — unreconcile it first' using errcode = 'PT409', detail = 'status';
  end if;
  perform app.take_payments_back(e.id, p_reason);
end $$;
select app.offer('public.ledgra_unpost_bank_txn(uuid,text)', 'authenticated');

-- What a line seems to be. Whose invoices or bills it pays: those that it names, or whose contact it names, or the only
-- one of just its amount, and none where two contacts are as likely. Or a transfer, where another bank of the company
-- tells of the same money on its way.
create or replace function public.ledgra_recognise_bank_line(p_txn_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v public.ledgra_bank_transactions;
  v_kind text;
  v_currency text;
  v_best jsonb;
begin
  select * into v from public.ledgra_bank_transactions where id = p_txn_id;
  perform app.require_finance(v.company_id, 'banking.view');
  v_kind := case v.txn_type when 'credit' then 'invoice' else 'bill' end;
  if not v.company_id = any (app.my_finance_companies(case v_kind when 'invoice' then 'sales.view' else 'purchases.view' end)) then return null; end if;
  select currency into v_currency from public.ledgra_bank_accounts where id = v.bank_account_id;
  with found as (
    select o.contact_id, c.name, max(case when o.is_named then 3 when strpos(lower(v.description), lower(c.name)) > 0 then 2
        when o.amount_due = v.amount then 1 else 0 end) as likely,
      sum(o.amount_due) as amount_due, jsonb_agg(o.number order by o.place) as numbers,
      jsonb_agg(o.amount_due order by o.place) as amounts
    from app.open_documents(v, v_currency, v_kind, null) o join public.ledgra_contacts c on c.id = o.contact_id
    group by o.contact_id, c.name
  ), ranked as (
    select *, count(*) over (partition by likely) as alike from found where likely > 0 order by likely desc limit 1
  )
  select jsonb_build_object('kind', v_kind, 'likely', likely, 'account_id', app.posting_account(v.company_id, case v_kind when 'invoice' then 'receivables' else 'payables' end),
    'contact_id', contact_id, 'name', name, 'amount_due', amount_due, 'numbers', numbers, 'amounts', amounts)
  into v_best from ranked where alike = 1;
  if coalesce((v_best ->> 'likely')::int, 0) < 2 then
    v_best := coalesce((
      select (array_agg(jsonb_build_object('kind', 'transfer', 'account_id', b.account_id, 'name', b.account_name)))[1]
      from public.ledgra_bank_transactions t join public.ledgra_bank_accounts b on b.id = t.bank_account_id
      where t.company_id = v.company_id and b.id <> v.bank_account_id and b.currency = v_currency and t.txn_type <> v.txn_type
        and t.amount = v.amount and t.date between v.date - 5 and v.date + 5 and not t.from_books
        and t.status in ('uncategorized', 'ai_suggested')
      having count(*) = 1), v_best);
  end if;
  return v_best;
end $$;
select app.offer('public.ledgra_recognise_bank_line(uuid)', 'authenticated');

-- Moves money between two bank accounts of a company with one entry for both lines. A side whose line the bank
-- has told of takes the entry, whether it is named or the only one that fits; the other side gets a line of the books.
create or replace function app.transfer(p_company_id uuid, p_transfer jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  t record;
  v_from public.ledgra_bank_accounts;
  v_to public.ledgra_bank_accounts;
  v_line public.ledgra_bank_transactions;
  v_id constant uuid := gen_random_uuid();
  v_base constant text := (select base_currency from public.ledgra_companies where id = p_company_id);
  v_note text;
  v_entry uuid;
  v_fitting uuid[];
  v_lines uuid[] := '{}';
  v_side record;
begin
  perform app.require_keys(p_transfer, '{from_bank_account_id,to_bank_account_id,transfer_date,amount,reference,memo,from_line_id,to_line_id}');
  perform app.lock_books(p_company_id);
  select * into t from jsonb_to_record(p_transfer) x (from_bank_account_id uuid, to_bank_account_id uuid, transfer_date date,
    amount numeric, reference text, memo text, from_line_id uuid, to_line_id uuid);
  select * into v_from from public.ledgra_bank_accounts where id = t.from_bank_account_id and company_id = p_company_id;
  select * into v_to from public.ledgra_bank_accounts where id = t.to_bank_account_id and company_id = p_company_id;
  if v_from.id is null or v_to.id is null then
    raise exception 'One of the bank accounts could not be found' using errcode = '23514';
  elsif v_from.id = v_to.id then
    raise exception 'From and To accounts must differ' using errcode = '23514';
  elsif v_from.currency <> v_to.currency then
    raise exception 'Cannot transfer between % and % accounts without FX', v_from.currency, v_to.currency using errcode = '23514';
  elsif t.transfer_date is null then
    raise exception 'Transfer date is required' using errcode = '23514';
  end if;
  t.amount := round(t.amount, app.booked_digits(v_from.currency));
  if coalesce(t.amount, 0) <= 0 then
    raise exception 'Amount must be greater than zero' using errcode = '23514';
  end if;
  v_note := ' — ' || coalesce(nullif(trim(t.memo), ''), nullif(trim(t.reference), ''));
  v_entry := app.post_entry(p_company_id, jsonb_strip_nulls(jsonb_build_object('date', t.transfer_date,
      'description', left(concat(format('Transfer from %s to %s', v_from.account_name, v_to.account_name), v_note), 240),
      'reference', nullif(trim(t.reference), ''), 'source_type', 'bank_transfer', 'source_id', v_id, 'currency', v_from.currency,
      'exchange_rate', case when v_from.currency <> v_base then app.known_rate(p_company_id, v_from.currency, t.transfer_date) end)),
    jsonb_build_array(jsonb_build_object('account_id', v_to.account_id, 'debit', t.amount),
      jsonb_build_object('account_id', v_from.account_id, 'credit', t.amount)));

  for v_side in select * from (values (v_from.id, 'debit', t.from_line_id, 'Transfer to account'),
    (v_to.id, 'credit', t.to_line_id, 'Transfer from account')) s (bank_id, txn_type, line_id, description)
  loop
    if v_side.line_id is null then
      select array_agg(id) into v_fitting from public.ledgra_bank_transactions
      where company_id = p_company_id and bank_account_id = v_side.bank_id and txn_type = v_side.txn_type
        and amount = t.amount and not from_books and status in ('uncategorized', 'ai_suggested')
        and date between t.transfer_date - 5 and t.transfer_date + 5 and app.sealed_report(bank_account_id, date) is null;
      if cardinality(v_fitting) = 1 then v_side.line_id := v_fitting[1]; end if;
    end if;
    if v_side.line_id is null then
      insert into public.ledgra_bank_transactions (company_id, bank_account_id, date, description, reference, amount, txn_type,
        status, classification_source, journal_entry_id, transfer_id, from_books)
      values (p_company_id, v_side.bank_id, t.transfer_date, concat(v_side.description, v_note), nullif(trim(t.reference), ''),
        t.amount, v_side.txn_type, 'posted', 'books', v_entry, v_id, true)
      returning id into v_side.line_id;
    else
      v_line := app.take_bank_line(v_side.line_id);
      perform app.require_open_line(v_line);
      if v_line.bank_account_id <> v_side.bank_id or v_line.txn_type <> v_side.txn_type then
        raise exception 'A transfer takes money from one account and brings it to the other. These lines don''t.' using errcode = '23514';
      elsif v_line.amount <> t.amount then
        raise exception 'The transfer is %, and the bank''s line %. Post what differs, such as a fee, by itself.',
          to_char(t.amount, 'FM999999999999990.00'), to_char(v_line.amount, 'FM999999999999990.00') using errcode = '23514';
      end if;
      update public.ledgra_bank_transactions set status = 'posted', journal_entry_id = v_entry, transfer_id = v_id
      where id = v_line.id;
    end if;
    v_lines := v_lines || v_side.line_id;
  end loop;
  return jsonb_build_object('transfer_id', v_id, 'journal_entry_id', v_entry, 'from_line_id', v_lines[1], 'to_line_id', v_lines[2]);
end $$;

-- The lines of entries on bank accounts, or on one of them, in each account's currency. Openings and revaluations
-- move no money, and functions that post a bank's own line name it themselves; but what such a line moved on the
-- ledger account of a bank account that is added later has no line there yet.
create or replace function app.write_entry_lines(p_entry_ids uuid[], p_always boolean, p_bank_account_id uuid) returns void
language sql security definer set search_path = '' as $$
  with moved as (
    select e.id, e.company_id, e.date, e.description, e.reference, b.id as bank_account_id, b.currency,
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
      order by created_at, id limit 1) b on p_bank_account_id is null or b.id = p_bank_account_id
    where e.id = any (p_entry_ids) and (p_always or coalesce(e.source_type, '')
        not in ('opening_balance', 'bank_opening', 'migration', 'fx_revaluation', 'reversal')
      and (p_bank_account_id is not null or coalesce(e.source_type, '') not in ('bank_txn', 'bank_transfer')))
    group by e.id, c.id, b.id, b.currency
  ), rounded as (
    select *, round(amount, app.booked_digits(currency)) as rest from moved
  )
  insert into public.ledgra_bank_transactions (company_id, bank_account_id, date, description, reference, amount, txn_type,
    contact_id, status, classification_source, journal_entry_id, from_books)
  select company_id, bank_account_id, date, description, reference, abs(rest), case when rest > 0 then 'credit' else 'debit' end,
    contact_id, 'posted', 'books', id, true
  from rounded where rest <> 0
$$;

create or replace function app.write_bank_lines(p_entry_id uuid, p_always boolean default false) returns void
language sql security definer set search_path = '' as $$ select app.write_entry_lines(array[p_entry_id], p_always, null) $$;

-- The ledger books cents. A line of half a cent more would never agree with its own entry.
create or replace function app.round_bank_line() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  new.amount := round(new.amount, (select app.booked_digits(currency) from public.ledgra_bank_accounts where id = new.bank_account_id));
  return new;
end $$;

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
select app.offer('public.ledgra_unmatch_bank_line(uuid)', 'authenticated');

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

-- What is taken back on a later day stays on its own: a line on that day takes off as much, whatever the rate of then makes of
-- it. The bank tells of neither, unless the first was seen there and sealed.
create or replace function app.take_bank_lines_back(p_entry_id uuid, p_reversal_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_day constant date := (select date from public.ledgra_journal_entries where id = p_reversal_id);
begin
  perform from public.ledgra_bank_transactions where journal_entry_id = p_entry_id for update;
  if not exists (select from public.ledgra_bank_transactions t where journal_entry_id = p_entry_id and app.is_sealed(t)) then
    perform app.take_difference_back(t) from public.ledgra_bank_transactions t where journal_entry_id = p_entry_id and not from_books;
    update public.ledgra_bank_transactions set is_taken_back = true, transfer_id = null, is_reconciled = false
    where journal_entry_id = p_entry_id and from_books and matched_to is null and date < v_day;
    delete from public.ledgra_bank_transactions where journal_entry_id = p_entry_id and from_books and not is_taken_back;
    update public.ledgra_bank_transactions
    set status = case when contra_account_id is null then 'uncategorized' else 'categorized' end,
      journal_entry_id = null, transfer_id = null, is_reconciled = false
    where journal_entry_id = p_entry_id and not from_books;
  end if;
  insert into public.ledgra_bank_transactions (company_id, bank_account_id, date, description, reference, amount, txn_type,
    contact_id, status, classification_source, journal_entry_id, from_books, is_taken_back)
  select t.company_id, t.bank_account_id, e.date, e.description, e.reference, t.amount, case t.txn_type when 'credit' then 'debit' else 'credit' end,
    t.contact_id, 'posted', 'books', e.id, true, t.is_taken_back
  from public.ledgra_bank_transactions t join public.ledgra_journal_entries e on e.id = p_reversal_id
  -- Of a pair, the posting's own line says what the entry moved.
  where t.journal_entry_id = p_entry_id and not exists (select from public.ledgra_bank_transactions where matched_to = t.id);
end $$;

-- An opening balance that someone posted by hand is in the first statement's own: no bank will tell of it.
create or replace function public.ledgra_reconciliation_desk(p_bank_account_id uuid, p_until date default null, p_from date default null) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  b public.ledgra_bank_accounts;
  d public.ledgra_reconciliation_reports;
  v_last record;
  v_start date;
  v_first date;
  v_next date;
  v_until date;
  v_told record;
  v_opening uuid;
  -- Months are sealed one after the other, except for what lies before the first: that is reconciled from a day of choice.
  v_sealed_from constant date := (select min(period_start) from public.ledgra_reconciliation_reports
    where bank_account_id = p_bank_account_id and status = 'signed_off');
begin
  select * into b from public.ledgra_bank_accounts where id = p_bank_account_id;
  perform app.require_finance(b.company_id, 'banking.view');
  v_opening := app.default_account(b.company_id, 'opening_balance_equity');
  -- What was opened again comes before anything new.
  select * into d from public.ledgra_reconciliation_reports
  where bank_account_id = b.id and status = 'draft' and reopened_at is not null and p_from is null order by period_start limit 1;
  select period_end, closing_balance into v_last from public.ledgra_reconciliation_reports
  where bank_account_id = b.id and status = 'signed_off' and (coalesce(p_from, d.period_start) is null or period_end < coalesce(p_from, d.period_start))
  order by period_end desc limit 1;
  v_start := coalesce(p_from, d.period_start, v_last.period_end + 1);
  select min(period_start) - 1 into v_next from public.ledgra_reconciliation_reports
  where bank_account_id = b.id and status = 'signed_off' and period_start > v_start;
  select min(date) filter (where not from_books) into v_first from public.ledgra_bank_transactions
  where bank_account_id = b.id and reconciliation_report_id is null and matched_to is null and (v_start is null or date >= v_start);
  v_first := coalesce(v_first, v_start, (select min(date) from public.ledgra_bank_transactions
    where bank_account_id = b.id and reconciliation_report_id is null and matched_to is null and not is_taken_back), current_date);
  -- A month, unless it isn't over yet.
  v_until := least(coalesce(p_until, d.period_end,
    greatest(least((date_trunc('month', v_first) + interval '1 month')::date - 1, current_date), v_first)), v_next);
  select (select l.balance from app.told_balances(b.id) l where l.date between coalesce(v_start, v_first) and v_until
      order by l.date desc, l.uploaded_at desc, l.line_number desc limit 1) as closing,
    (select l.balance - l.amount from app.told_balances(b.id) l where l.date between coalesce(v_start, v_first) and v_until
      order by l.date, l.uploaded_at desc, l.line_number limit 1) as opening
  into v_told;
  return jsonb_build_object('sealed_until', v_last.period_end, 'start', coalesce(v_start, v_first), 'is_first', v_start is null, 'until', v_until,
    'latest', v_next, 'opening', coalesce(v_last.closing_balance, d.opening_balance, v_told.opening), 'closing', coalesce(v_told.closing, d.closing_balance),
    'earlier', (select jsonb_build_object('count', count(*), 'from', min(date)) from public.ledgra_bank_transactions
      where bank_account_id = b.id and not from_books and reconciliation_report_id is null and matched_to is null and status <> 'excluded'
        and date < v_sealed_from having count(*) > 0),
    'reopened', d.report_number,
    'lines', (select coalesce(jsonb_agg(jsonb_build_object('id', t.id, 'bank_account_id', t.bank_account_id, 'date', t.date, 'amount', t.amount,
        'txn_type', t.txn_type, 'description', t.description, 'reference', t.reference, 'category', t.category, 'status', t.status,
        'journal_entry_id', t.journal_entry_id, 'is_reconciled', t.is_reconciled, 'transfer_id', t.transfer_id,
        'contra_account_id', t.contra_account_id, 'contact_id', t.contact_id, 'tax_rate_id', t.tax_rate_id,
        'classification_notes', t.classification_notes, 'pair', case when m.id is not null then
          jsonb_build_object('date', m.date, 'description', m.description, 'reference', m.reference) end) order by t.date, t.created_at, t.id), '[]')
      from public.ledgra_bank_transactions t left join public.ledgra_bank_transactions m on m.matched_to = t.id
      where t.bank_account_id = b.id and not t.from_books and t.reconciliation_report_id is null and t.matched_to is null
        and t.date <= v_until and (v_start is null or t.date >= v_start)),
    'postings', (select coalesce(jsonb_agg(jsonb_build_object('id', id, 'bank_account_id', bank_account_id, 'date', date, 'amount', amount,
        'txn_type', txn_type, 'description', description, 'reference', reference, 'category', category, 'status', status,
        'journal_entry_id', journal_entry_id, 'is_reconciled', is_reconciled, 'transfer_id', transfer_id) order by date, created_at, id), '[]')
      from public.ledgra_bank_transactions t
      where bank_account_id = b.id and from_books and reconciliation_report_id is null and matched_to is null and status = 'posted' and not is_taken_back
        and date <= v_until + 14 and not exists (
          select from public.ledgra_journal_lines l where l.journal_entry_id = t.journal_entry_id and l.account_id = v_opening)));
end $$;
select app.offer('public.ledgra_reconciliation_desk(uuid,date,date)', 'authenticated');

create or replace function app.bank_document_of(p_entry_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select 'the match of a bank line' from public.ledgra_journal_entries
  where id = p_entry_id and source_type = 'bank_txn' and source_step = 'difference'
  union all select case e.source_type when 'bank_transfer' then 'a transfer between bank accounts' else 'a line of the bank' end
  from public.ledgra_journal_entries e join public.ledgra_bank_transactions t on t.journal_entry_id = e.id
  where e.id = p_entry_id and e.source_type in ('bank_txn', 'bank_transfer')
  limit 1
$$;
