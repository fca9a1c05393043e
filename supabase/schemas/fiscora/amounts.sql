-- The day after the given one; src/lib/ledger/schedules.ts shows the same days beforehand. What is due on several
-- weekdays, counted from Sunday as 0, has them all in one week before the next one's turn comes.
create or replace function app.next_run_date(p_date date, p_frequency text, p_count int, p_anchor_day int, p_weekdays int[] default '{}') returns date
language sql immutable set search_path = '' as $$
  select case p_frequency
    when 'daily' then p_date + p_count
    when 'weekly' then coalesce(
      (select p_date - extract(isodow from p_date)::int + min((d + 6) % 7 + 1) from unnest(p_weekdays) d where (d + 6) % 7 + 1 > extract(isodow from p_date)),
      (select p_date - extract(isodow from p_date)::int + 7 * p_count + min((d + 6) % 7 + 1) from unnest(p_weekdays) d),
      p_date + 7 * p_count)
    else least(month + p_anchor_day - 1, (month + interval '1 month')::date - 1)
  end
  from (select (date_trunc('month', p_date::timestamp)
    + make_interval(months => p_count * case p_frequency when 'monthly' then 1 when 'quarterly' then 3 else 12 end))::date as month) next
$$;

create or replace function app.days_late(p_due_date date, p_today date) returns int language sql immutable set search_path = '' as $$
  select greatest(p_today - p_due_date, 0)
$$;

-- Among numbers are "NaN" and "Infinity". Both sides of an entry can be one of them, it balances, and every
-- sum it is part of is lost. Beyond fifteen digits a page no longer shows the cents.
create or replace function app.keep_amounts_finite(p_table regclass) returns void language plpgsql set search_path = '' as $$
declare
  v_columns constant text := (
    select string_agg(quote_ident(attname), ', ') from pg_attribute
    where attrelid = p_table and attnum > 0 and not attisdropped and attgenerated = '' and atttypid = 'numeric'::regtype);
begin
  if v_columns is null then return; end if;
  -- Books that hold such a number already are still opened.
  execute format('alter table %1$s add constraint finite_amounts
    check (greatest(%2$s) < 1e15 and least(%2$s) > -1e15) not valid', p_table, v_columns);
end $$;

-- Credits and payments are booked in cents, so they are kept in cents: a tenth more would stay open for ever.
create or replace function app.round_to_booked() returns trigger language plpgsql set search_path = '' as $$
begin
  if tg_table_name = 'ledgra_payment_run_lines' then
    new.amount := round(new.amount, (select app.booked_digits(currency) from public.ledgra_payment_runs where id = new.run_id));
  elsif tg_table_name = 'ledgra_landed_costs' then
    new.amount := round(new.amount, (select app.booked_digits(base_currency) from public.ledgra_companies where id = new.company_id));
  elsif tg_table_name = 'ledgra_credit_notes' then
    new.total := round(new.total, app.booked_digits(new.currency));
    new.subtotal := round(new.subtotal, app.booked_digits(new.currency));
  else
    new.amount := round(new.amount, app.booked_digits(new.currency));
  end if;
  return new;
end $$;

-- The digits in which books are kept; a dinar has a thousand parts.
create or replace function app.booked_digits(p_currency text) returns int language sql immutable set search_path = '' as $$
  select case
    when p_currency = any ('{BIF,CLP,DJF,GNF,ISK,JPY,KMF,KRW,PYG,RWF,UGX,VND,VUV,XAF,XOF,XPF}') then 0
    when p_currency = any ('{BHD,JOD,KWD,LYD,OMR,TND}') then 3
    else 2 end
$$;

create or replace function app.base_digits(p_company_id uuid) returns int language sql stable security definer set search_path = '' as $$
  select app.booked_digits(base_currency) from public.ledgra_companies where id = p_company_id
$$;

-- What rounding may leave over between a payment and what is due: the smallest amount of the currency. A cent
-- is too much for a dinar, which has a thousand parts.
create or replace function app.smallest_amount(p_currency text) returns numeric language sql immutable set search_path = '' as $$
  select 10.0 ^ -greatest(2, app.booked_digits(p_currency))
$$;

-- An amount of 0 or more, as the company rounds: halves up, halves to the even neighbour, always down or up.
create or replace function app.round_by(p_amount numeric, p_digits int, p_rounding text) returns numeric language sql immutable set search_path = '' as $$
  select case p_rounding
    when 'down' then trunc(p_amount, p_digits)
    when 'up' then ceil(p_amount * 10::numeric ^ p_digits) / 10::numeric ^ p_digits
    when 'half_even' then case
      when p_amount - trunc(p_amount, p_digits) = 0.5 * 10::numeric ^ -p_digits and mod(trunc(p_amount * 10::numeric ^ p_digits), 2) = 0
      then trunc(p_amount, p_digits) else round(p_amount, p_digits) end
    else round(p_amount, p_digits) end
$$;

create or replace function app.signed_sum(p_type text, p_amount numeric) returns numeric language sql immutable set search_path = '' as $$
  select case p_type when 'credit' then p_amount else -p_amount end
$$;

-- What a further amount of a document is worth in the company's currency at the document's own rate. The
-- parts add up to the whole, to the cent. Null where the document is in that currency.
create or replace function app.booked_part(p_company_id uuid, p_rate numeric, p_before numeric, p_amount numeric) returns numeric
language sql stable security definer set search_path = '' as $$
  select round((p_before + p_amount) / p_rate, d) - round(p_before / p_rate, d)
  from (select app.booked_digits(base_currency) as d from public.ledgra_companies where id = p_company_id) c
$$;

-- An amount with its currency, in figures as the company writes them.
create or replace function app.money_text(p_company_id uuid, p_amount numeric, p_currency text) returns text
language sql stable security definer set search_path = '' as $$
  select app.write_money(p_amount, p_currency, settings #>> '{locale,number_format}') from public.ledgra_companies where id = p_company_id
$$;

-- "USD 1,234.56", in one of the ways in which workspaces write figures.
create or replace function app.write_money(p_amount numeric, p_currency text, p_format text) returns text language sql immutable set search_path = '' as $$
  select concat(p_currency, ' ', translate(
    to_char(p_amount, 'FM999,999,999,999,990' || case app.booked_digits(p_currency) when 0 then '' when 3 then '.000' else '.00' end), ',.',
    case p_format when '1.234,56' then '.,' when '1 234,56' then ' ,' when '1''234.56' then '''.' else ',.' end))
$$;
