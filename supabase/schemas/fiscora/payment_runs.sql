-- Pays all bills of a run, with one entry.
create or replace function app.process_payment_run(p_id uuid) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_payment_runs;
  l record;
  d jsonb;
  v_account uuid;
  v_parts jsonb := '[]';
  v_entry uuid;
begin
  select * into strict v from public.ledgra_payment_runs where id = p_id;
  if v.bank_account_id is null then
    raise exception 'Select the bank account to pay from' using errcode = '23514';
  end if;
  v_account := app.money_account(v.company_id, jsonb_build_object('bank_account_id', v.bank_account_id));
  for l in select * from public.ledgra_payment_run_lines where run_id = p_id order by position loop
    d := app.take_document('bill', l.bill_id);
    if d ->> 'currency' <> v.currency then
      raise exception 'Bill currency % doesn''t match run currency %', d ->> 'currency', v.currency using errcode = '23514';
    end if;
    v_parts := v_parts || app.payment_parts('bill', d, l.amount);
  end loop;
  if v_parts = '[]' then raise exception 'Add at least one bill' using errcode = '23514'; end if;
  v_entry := app.post_parts(v.company_id, jsonb_build_object('date', v.payment_date, 'description', 'Payment run ' || v.run_number,
      'reference', v.run_number, 'source_type', 'payment_run', 'source_id', v.id, 'currency', v.currency, 'exchange_rate', v.exchange_rate),
    v_parts || app.part('supplier_paid', 'money', v.total_amount, jsonb_build_object('account_id', v_account)));
  insert into public.ledgra_bill_payments (company_id, bill_id, amount, payment_date, payment_method, reference, account_id, payment_run_id,
    exchange_rate, journal_entry_id)
  select v.company_id, bill_id, amount, v.payment_date, v.payment_method, v.run_number, v_account, p_id, v.exchange_rate, v_entry
  from public.ledgra_payment_run_lines where run_id = p_id;
  perform app.settle('bill', bill_id) from public.ledgra_payment_run_lines where run_id = p_id;
  return v_entry;
end $$;

-- Notes that a run's file was taken to the bank.
create or replace function public.ledgra_note_run_exported(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_finance((select company_id from public.ledgra_payment_runs where id = p_id), 'purchases.post');
  update public.ledgra_payment_runs set exported_at = now() where id = p_id;
end $$;
select app.offer('public.ledgra_note_run_exported(uuid)', 'authenticated');

-- Whoever changes where someone's money goes is to be seen, and the numbers aren't.
create or replace function app.log_payout_account() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.log_finance(new.company_id, 'payout_account', new.id::text, case tg_op when 'INSERT' then 'created' else 'updated' end,
    jsonb_build_object('of', new.user_id), 'access');
  return null;
end $$;
