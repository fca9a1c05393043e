create or replace function app.wait_for_books() returns trigger language plpgsql set search_path = '' as $$
begin
  new.status := 'pending';
  new.ledgra_company_id := null;
  return new;
end $$;

-- Writes the entry of a posting, dated at the end of its month. One that takes another back reverses
-- that one's entry, at its own rate. What is taken back of a closed month is booked today.
create or replace function app.enter_expense(p public.sharewick_journal_postings, c public.sharewick_companies) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_day constant date := make_date(p.period_year, p.period_month, 1) + interval '1 month - 1 day';
  v_name constant text := 'Stock-based compensation, ' || to_char(v_day, 'FMMonth YYYY');
  v_is_back constant boolean := p.kind = 'sbc_reversal';
  v_booked_on constant date := case when v_is_back and app.closed_because(c.ledgra_company_id, v_day,
      array[c.ledgra_sbc_expense_account_id, c.ledgra_apic_account_id]) is not null
    then (now() at time zone 'utc')::date else v_day end;
  v_old public.sharewick_journal_postings;
  v_entry uuid;
begin
  if p.payload ? 'reverses' then
    select * into v_old from public.sharewick_journal_postings
    where id::text = p.payload ->> 'reverses' and sharewick_company_id = p.sharewick_company_id;
    if v_old.journal_entry_id is null then
      raise exception 'The posting that this takes back is not in the books.' using errcode = '23514';
    elsif (v_old.kind, p.kind, v_old.amount, v_old.currency, v_old.period_year, v_old.period_month)
      is distinct from ('sbc_expense', 'sbc_reversal', p.amount, p.currency, p.period_year, p.period_month)
    then
      raise exception 'This differs from the posting that it takes back.' using errcode = '23514';
    end if;
    return app.reverse_entry(v_old.journal_entry_id, v_booked_on, p.payload ->> 'reason');
  end if;

  if c.ledgra_sbc_expense_account_id is null or c.ledgra_apic_account_id is null then
    raise exception 'Choose the accounts for expense and equity first.' using errcode = '23514';
  end if;
  v_entry := app.post_entry(c.ledgra_company_id,
    jsonb_build_object('date', v_booked_on, 'description', v_name, 'source_type', 'stock_compensation', 'source_id', p.id,
      'currency', p.currency, 'exchange_rate', app.known_rate(c.ledgra_company_id, p.currency, v_day)),
    jsonb_build_array(
      jsonb_build_object('account_id', c.ledgra_sbc_expense_account_id, 'description', v_name,
        case when v_is_back then 'credit' else 'debit' end, p.amount),
      jsonb_build_object('account_id', c.ledgra_apic_account_id, 'description', v_name,
        case when v_is_back then 'debit' else 'credit' end, p.amount)));
  if v_entry is null then
    raise exception 'The amount is too small to be booked.' using errcode = '23514';
  end if;
  return v_entry;
end $$;

-- Posts a queued posting, or with a reason takes a posted one back, and gives the row that is now in the
-- books. Done already, it gives the row that stands. What the books refuse stays in the queue as "failed"
-- with their reason, to be posted again; a refused reversal leaves nothing behind.
create or replace function public.sharewick_post_expense(p_posting_id uuid, p_reverse_reason text default null)
returns setof public.sharewick_journal_postings language plpgsql security definer set search_path = '' as $$
declare
  v public.sharewick_journal_postings;
  v_back public.sharewick_journal_postings;
  v_company public.sharewick_companies;
  v_entry uuid;
  v_refusal text;
begin
  select * into v from public.sharewick_journal_postings where id = p_posting_id;
  if not coalesce(v.sharewick_company_id = any (app.my_companies('people', true)), false) then
    raise exception 'Your role in this company doesn''t allow this.' using errcode = '42501';
  end if;
  select * into v_company from public.sharewick_companies where id = v.sharewick_company_id;
  if v_company.ledgra_company_id is null then
    raise exception 'Choose the finance company that this goes to first.' using errcode = '23514';
  end if;
  perform app.lock_books(v_company.ledgra_company_id);
  -- Both as they are once everyone before has finished.
  select * into v_company from public.sharewick_companies where id = v.sharewick_company_id for share;
  perform app.require_finance(v_company.ledgra_company_id, 'accounting.post');
  select * into v from public.sharewick_journal_postings where id = p_posting_id for update;

  if p_reverse_reason is not null then
    if v.kind <> 'sbc_expense' or v.status <> 'posted' then
      raise exception 'Only an expense that is in the books can be reversed.' using errcode = '23514';
    end if;
    select * into v_back from public.sharewick_journal_postings
    where sharewick_company_id = v.sharewick_company_id and payload ->> 'reverses' = v.id::text for update;
    if v_back.id is null then
      insert into public.sharewick_journal_postings (workspace_id, sharewick_company_id, ledgra_company_id, kind, scope,
        period_year, period_month, amount, currency, payload)
      values (v.workspace_id, v.sharewick_company_id, v.ledgra_company_id, 'sbc_reversal', v.scope,
        v.period_year, v.period_month, v.amount, v.currency, jsonb_build_object('reverses', v.id, 'reason', trim(p_reverse_reason),
          'earlier', (select count(*) from public.sharewick_journal_postings o where o.sharewick_company_id = v.sharewick_company_id
            and (o.period_year, o.period_month) = (v.period_year, v.period_month))))
      returning * into v_back;
    end if;
    v := v_back;
  end if;

  if v.status <> 'posted' then
    begin
      v_entry := app.enter_expense(v, v_company);
      update public.sharewick_journal_postings
      set status = 'posted', error_message = null, journal_entry_id = v_entry, ledgra_company_id = v_company.ledgra_company_id
      where id = v.id returning * into v;
    exception when check_violation or sqlstate 'PT409' then
      v_refusal := replace(sqlerrm, ' (period_locked)', '');
      if p_reverse_reason is not null then raise exception '%', v_refusal using errcode = 'PT409'; end if;
      update public.sharewick_journal_postings set status = 'failed', error_message = v_refusal
      where id = v.id returning * into v;
    end;
  end if;
  return next v;
end $$;
select app.offer('public.sharewick_post_expense(uuid,text)', 'authenticated');

create or replace function app.expense_posting_of(p_entry_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select 'an expense posting of the cap table' from public.sharewick_journal_postings where journal_entry_id = p_entry_id limit 1
$$;

-- A grant is measured once: those from before the day keep the assumptions that held until now, unless they
-- have their own already. Later ones follow the company's.
create or replace function public.sharewick_save_assumptions(
  p_company_id uuid, p_before jsonb, p_next jsonb, p_from date
) returns void language plpgsql set search_path = '' as $$
begin
  perform public.sharewick_merge_settings(p_company_id, jsonb_build_object('stock_comp_expense', p_next));
  update public.sharewick_option_grants
  set measured_with = case when grant_date < p_from then p_before end
  where company_id = p_company_id and (measured_with is null) = (grant_date < p_from);
end $$;
select app.offer('public.sharewick_save_assumptions(uuid,jsonb,jsonb,date)', 'authenticated');
