-- About how much of a currency a dollar buys. Nothing is booked by it: it tells a hundred from a hundred thousand where
-- nobody but the bookkeeper says what a currency is worth.
create or replace function app.rough_rate(p_currency text) returns numeric language sql immutable set search_path = '' as $$
  select coalesce(('{
    "AED": 3.7, "ARS": 1100, "AUD": 1.5, "BDT": 120, "BGN": 1.8, "BHD": 0.38, "BRL": 5.7, "CAD": 1.4, "CHF": 0.85, "CLP": 950,
    "CNY": 7.2, "COP": 4200, "CZK": 23, "DKK": 6.8, "EGP": 50, "EUR": 0.9, "GBP": 0.77, "GHS": 15, "HKD": 7.8, "HUF": 370,
    "IDR": 16000, "ILS": 3.6, "INR": 86, "ISK": 135, "JOD": 0.71, "JPY": 150, "KES": 130, "KRW": 1400, "KWD": 0.31, "KZT": 510,
    "LKR": 300, "MAD": 9.7, "MXN": 20, "MYR": 4.4, "NGN": 1550, "NOK": 10.5, "NPR": 137, "NZD": 1.7, "OMR": 0.385, "PEN": 3.7,
    "PHP": 57, "PKR": 280, "PLN": 3.9, "PYG": 7900, "QAR": 3.6, "RON": 4.5, "RSD": 105, "RUB": 90, "SAR": 3.75, "SEK": 10,
    "SGD": 1.3, "THB": 34, "TND": 3.1, "TRY": 38, "TWD": 32, "TZS": 2600, "UAH": 41, "UGX": 3700, "UYU": 42, "VND": 25500,
    "XAF": 600, "XOF": 600, "ZAR": 18.5
  }'::jsonb ->> p_currency)::numeric, 1)
$$;

-- The rate that approvals go by: a service's, or one that an administrator typed. It stays when somebody else changes the rate.
create or replace function app.vouch_for_rate() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if auth.uid() is null or new.company_id = any (app.my_finance_companies('admin')) then
    new.vouched_rate := new.rate;
  elsif tg_op = 'UPDATE' and (new.base_currency, new.quote_currency) = (old.base_currency, old.quote_currency) then
    new.vouched_rate := old.vouched_rate;
  else
    new.vouched_rate := null;
  end if;
  return new;
end $$;

-- Keeps a day's rates of a service. Asked again on the same day, the later ones hold.
create or replace function public.ledgra_store_fx_rates(p_base_currency text, p_source text, p_rates jsonb) returns integer
language plpgsql security definer set search_path = '' as $$
declare v_count int;
begin
  insert into public.ledgra_fx_rates as r (rate_date, base_currency, quote_currency, rate, source)
  select (now() at time zone 'utc')::date, p_base_currency, key, value::numeric, p_source
  from jsonb_each_text(p_rates) where key <> p_base_currency
  on conflict on constraint one_rate_per_day do update set rate = excluded.rate;
  get diagnostics v_count = row_count;
  return v_count;
end $$;
select app.offer('public.ledgra_store_fx_rates(text,text,jsonb)', 'service_role');

-- The latest rate of each currency on a day, a company's own before a service's. What lies behind the last
-- 500 is too old to value anything by.
create or replace function app.fx_rates_on(p_company_id uuid, p_date date) returns table (currency text, rate numeric)
language sql stable security definer set search_path = '' as $$
  select distinct on (quote_currency) quote_currency, latest.rate from (
    select r.* from public.ledgra_fx_rates r join public.ledgra_companies c on c.id = p_company_id
    where r.base_currency = c.base_currency and r.rate_date <= p_date and (r.company_id is null or r.company_id = c.id)
    order by r.rate_date desc, r.company_id, r.created_at desc limit 500
  ) latest order by quote_currency, rate_date desc, company_id, created_at desc
$$;

create or replace function public.ledgra_exchange_rate(p_company_id uuid, p_currency text, p_date date) returns numeric
language plpgsql stable security definer set search_path = '' as $$
begin
  if not p_company_id = any (app.my_finance_companies()) then
    raise exception 'Your role in this company doesn''t allow this.' using errcode = '42501';
  end if;
  return app.exchange_rate(p_company_id, p_currency, p_date);
end $$;
select app.offer('public.ledgra_exchange_rate(uuid,text,date)', 'authenticated');

create or replace function app.revalue(p_company_id uuid, p_from date, p_to date, p_rates jsonb, out positions jsonb, out total numeric)
language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_agg(p order by kind desc, currency, contact_id), '[]'), coalesce(sum(gain), 0) from (
    select kind, account_id, contact_id, b.currency, sum(amount) as amount, sum(booked) as booked, rate,
      sum(amount / rate - booked) as gain
    from app.foreign_balances(p_company_id, p_from, p_to) b
    -- Without a rate there is no gain to tell, and the position says so.
    cross join lateral (select (p_rates ->> b.currency)::numeric as rate) r
    where amount <> 0
    group by kind, account_id, contact_id, b.currency, rate
  ) p
$$;

create or replace function app.work_out_revaluation() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'DELETE' then
    if old.status = 'posted' and app.has_finance_company(old.company_id) then
      raise exception 'A revaluation that was posted stays.' using errcode = '23514';
    end if;
    return old;
  elsif tg_table_name = 'ledgra_fx_revaluations' then
    select coalesce(jsonb_object_agg(currency, rate), '{}') into new.rates_used from app.fx_rates_on(new.company_id, new.period_end);
    select * into new.positions, new.total_unrealized_gl
    from app.revalue(new.company_id, new.period_start, new.period_end, new.rates_used);
  else
    select * into new.positions, new.total_unrealized_gl
    from app.revalue(new.company_id, '-infinity', new.revaluation_date, new.fx_rates);
  end if;
  return new;
end $$;

-- Books the gains and losses on their day and takes them back on the next: only a payment makes them real.
-- What was booked for the same day before is counted in, so that a corrected revaluation books the difference
-- and a repeated one nothing.
create or replace function public.ledgra_post_revaluation(p_id uuid) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_digits int;
  v_lines jsonb;
  v_entry uuid;
begin
  select id, company_id into v from (
    select id, company_id from public.ledgra_fx_revaluations union all
    select id, company_id from public.ledgra_currency_revaluations) r where id = p_id;
  perform app.require_finance(v.company_id, 'accounting.post');
  perform app.lock_books(v.company_id);
  select * into v from (
    select id, company_id, period_end as day, status, positions, journal_entry_id from public.ledgra_fx_revaluations union all
    select id, company_id, revaluation_date, status, positions, journal_entry_id from public.ledgra_currency_revaluations) r where id = p_id;
  if v.status = 'posted' then return v.journal_entry_id; end if;
  select app.booked_digits(base_currency) into v_digits from public.ledgra_companies where id = v.company_id;

  with changes as (
    select account_id, contact_id, sum(gain) as gain from (
      select account_id, contact_id, round(gain, v_digits) as gain
      from jsonb_to_recordset(v.positions) p (account_id uuid, contact_id uuid, gain numeric) where gain is not null
      union all
      select l.account_id, l.contact_id, l.base_credit - l.base_debit
      from public.ledgra_journal_entries e join public.ledgra_journal_lines l on l.journal_entry_id = e.id
      where e.company_id = v.company_id and e.source_type = 'fx_revaluation' and e.date = v.day and e.is_posted
        and l.description = 'Unrealised exchange difference'
    ) booked group by account_id, contact_id having sum(gain) <> 0
  ), results as (
    select gain > 0 as is_gain, sum(abs(gain)) as amount from changes group by 1
  )
  select coalesce((select jsonb_agg(jsonb_build_object('account_id', account_id, 'contact_id', contact_id,
      'description', 'Unrealised exchange difference', case when gain > 0 then 'debit' else 'credit' end, abs(gain))) from changes), '[]')
    || coalesce((select jsonb_agg(jsonb_build_object(
      'account_id', app.default_account(v.company_id, case when is_gain then 'unrealized_gain' else 'unrealized_loss' end),
      case when is_gain then 'credit' else 'debit' end, amount)) from results), '[]')
  into v_lines;
  if jsonb_path_exists(v_lines, '$[*] ? (@.account_id == null)') then
    raise exception 'Set the accounts for exchange gains and losses in Multi-currency.' using errcode = '23514';
  elsif v_lines <> '[]' then
    v_entry := app.post_entry(v.company_id, jsonb_build_object('date', v.day, 'source_type', 'fx_revaluation', 'source_id', v.id,
      'description', format('Open balances in other currencies at the rates of %s', v.day)), v_lines);
    perform app.reverse_entry(v_entry, v.day + 1, 'Exchange differences become real with the payment');
  end if;
  update public.ledgra_fx_revaluations set status = 'posted', journal_entry_id = v_entry where id = p_id;
  update public.ledgra_currency_revaluations set status = 'posted', journal_entry_id = v_entry where id = p_id;
  return v_entry;
end $$;
select app.offer('public.ledgra_post_revaluation(uuid)', 'authenticated');

-- Has the day's rates read again when the company's settings want it, for each day once.
create or replace function public.ledgra_plan_rates(p_company_id uuid) returns void language sql security definer set search_path = '' as $$
  select public.schedule_work('fiscora-exchange-rates', jsonb_build_object('company_id', id), now() + days * interval '1 day',
    id || ' ' || current_date + days)
  from public.ledgra_companies join (values ('daily', 1), ('weekly', 7)) v (cadence, days)
    on cadence = app.setting('fiscora', settings, 'fx', 'refresh_cadence')
  where id = p_company_id
$$;
select app.offer('public.ledgra_plan_rates(uuid)', 'service_role');

-- The rate that documents begin with: the company's currency in units of another one. Null where none is known.
create or replace function app.exchange_rate(p_company_id uuid, p_currency text, p_date date) returns numeric
language sql stable security definer set search_path = '' as $$
  select coalesce(
    (select rate from app.fx_rates_on(p_company_id, p_date) where currency = p_currency),
    (select case when jsonb_typeof(rate) = 'number' and rate::numeric > 0 then rate::numeric end
      from (select settings #> array['fx', 'manual_rates', p_currency] as rate from public.ledgra_companies where id = p_company_id) c))
$$;

-- Units of a currency for one of the company's. A sum without it would be wrong, so there is none.
create or replace function app.known_rate(p_company_id uuid, p_currency text, p_date date) returns numeric
language plpgsql stable security definer set search_path = '' as $$
declare
  v_rate constant numeric := case
    when p_currency = (select base_currency from public.ledgra_companies where id = p_company_id) then 1
    else app.exchange_rate(p_company_id, p_currency, p_date) end;
begin
  if v_rate is null then
    raise exception 'There is no exchange rate for % on %. Add one under Currencies.', p_currency, p_date using errcode = '23514';
  end if;
  return v_rate;
end $$;

-- A month is closed in the next one, when some of it is paid already: what was open on its last day counts.
create or replace function app.foreign_balances(p_company_id uuid, p_from date, p_to date)
returns table (kind text, account_id uuid, contact_id uuid, currency text, amount numeric, booked numeric)
language sql stable security definer set search_path = '' as $$
  with company as (select id, base_currency from public.ledgra_companies where id = p_company_id),
  documents as (
    select 'invoice' as kind, 1 as sign, i.contact_id, i.currency, i.exchange_rate, to_jsonb(i) as document, o.open
    from company c cross join app.owed_on('invoice', c.id, p_to) o join public.ledgra_invoices i on i.id = o.id
    where i.currency <> c.base_currency and i.issue_date between p_from and p_to
    union all
    select 'bill', -1, b.contact_id, b.currency, b.exchange_rate, to_jsonb(b), o.open
    from company c cross join app.owed_on('bill', c.id, p_to) o join public.ledgra_bills b on b.id = o.id
    where b.currency <> c.base_currency and b.issue_date between p_from and p_to
  )
  select d.kind || 's', coalesce(app.control_account(d.kind, d.document),
      app.posting_account(p_company_id, case d.kind when 'invoice' then 'receivables' else 'payables' end)),
    d.contact_id, d.currency, d.sign * d.open, d.sign * d.open / coalesce(d.exchange_rate, 1)
  from documents d where d.open > 0
  union all
  select 'bank', m.account_id, null, m.currency, sum(m.amount), sum(m.booked) from (
    select a.account_id, a.currency, sum(l.base_debit - l.base_credit) as booked, case when e.currency = a.currency then sum(l.debit - l.credit)
      -- An entry in another currency moved as much as the account's own lines say; an opening balance has none.
      else coalesce((
        select sum(app.signed_sum(t.txn_type, t.amount)) from public.ledgra_bank_transactions t
        join public.ledgra_bank_accounts b on b.id = t.bank_account_id and b.account_id = a.account_id
        where t.journal_entry_id = e.id and t.status <> 'excluded' and not exists (select from public.ledgra_bank_transactions where matched_to = t.id)),
        sum(l.base_debit - l.base_credit) * app.exchange_rate(p_company_id, a.currency, e.date)) end as amount
    from company c
    join (select distinct company_id, b.account_id, b.currency from public.ledgra_bank_accounts b) a on a.company_id = c.id
    join public.ledgra_journal_lines l on l.account_id = a.account_id
    join public.ledgra_journal_entries e on e.id = l.journal_entry_id and e.is_posted and e.date <= p_to
    where a.currency <> c.base_currency
      -- Earlier revaluations moved no money.
      and not app.only_revalues(e)
    group by a.account_id, a.currency, e.id
  ) m where m.amount is not null
  group by m.account_id, m.currency
$$;
