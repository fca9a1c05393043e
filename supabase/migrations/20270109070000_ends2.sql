-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function crewden_process_pay_run(uuid,numeric,uuid,numeric);

create or replace function public.crewden_process_pay_run(
  p_id uuid, p_net_total numeric, p_bank_account_id uuid, p_exchange_rate numeric default null, p_paid_on date default null) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_pay_runs;
begin
  if not exists (select from public.ledgra_pay_runs where id = p_id and company_id = any (app.my_paying_companies())) then
    raise exception 'Your role doesn''t allow you to pay people.' using errcode = '42501';
  end if;
  v := app.take_pay_run(p_id, null);
  if v.status = 'draft' then
    perform app.move_pay_run(p_id, 'approved', jsonb_strip_nulls(jsonb_build_object('net_total', p_net_total, 'exchange_rate',
      case when coalesce(v.exchange_rate, app.exchange_rate(v.company_id, v.currency, v.payment_date)) is null then p_exchange_rate end)));
  end if;
  perform app.move_pay_run(p_id, 'paid', jsonb_build_object('net_total', p_net_total, 'bank_account_id', p_bank_account_id, 'date', p_paid_on));
end $$;

select app.offer('public.crewden_process_pay_run(uuid,numeric,uuid,numeric,date)', 'authenticated');

create or replace function public.dealwright_begin(p_workspace_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform app.dealwright_require(p_workspace_id, 'editor');
  perform from public.workspaces where id = p_workspace_id for update;
  if not exists (select from public.dealwright_pipelines where workspace_id = p_workspace_id) then
    perform app.dealwright_add_pipeline(p_workspace_id, 'Sales');
  end if;
  perform app.dealwright_take_currency(p_workspace_id);
end $$;

select app.offer('public.dealwright_begin(uuid)', 'authenticated');

create or replace function app.dealwright_take_currency(p_workspace_id uuid) returns void
language sql security definer set search_path = '' as $$
  insert into public.dealwright_settings (workspace_id, key, value)
  select p_workspace_id, 'currency', to_jsonb(currency) from (
    select 1 as place, base_currency as currency, created_at, id from public.ledgra_companies
    where workspace_id = p_workspace_id and settings -> 'demo' is null
    union all
    select 2, s.settings ->> 'currency', c.created_at, c.id from public.sharewick_companies c
    join public.sharewick_settings s on s.company_id = c.id
    where c.workspace_id = p_workspace_id and s.settings -> 'demo' is null
  ) known
  where currency ~ '^[A-Z]{3}$' and not exists (select from public.dealwright_deals where workspace_id = p_workspace_id)
  order by place, created_at, id limit 1
  on conflict (workspace_id, key) do nothing
$$;

create or replace function public.dealwright_act(p_key_id uuid, p_action text, p_body jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_key public.dealwright_api_keys;
  v_deal public.dealwright_deals;
  v_contact public.dealwright_contacts;
  v_stage_id uuid;
  v_owner_id uuid;
  v_at timestamptz;
  v_id uuid;
begin
  select * into v_key from public.dealwright_api_keys where id = p_key_id;
  -- Whoever made the key answers for what comes through it, as long as they are here.
  select user_id into v_owner_id from public.workspace_members where workspace_id = v_key.workspace_id and user_id = v_key.created_by;

  if p_body ? 'deal_id' then
    select * into v_deal from public.dealwright_deals
    where id = app.dealwright_current('public.dealwright_deals', (p_body ->> 'deal_id')::uuid, v_key.workspace_id)
      and workspace_id = v_key.workspace_id and deleted_at is null and (v_key.scopes = '{}' or pipeline_id::text = any (v_key.scopes)) for update;
    if v_deal.id is null then raise exception 'This key opens no such deal.' using errcode = 'PT404'; end if;
  end if;

  case p_action
    when 'create_deal' then
      v_stage_id := app.dealwright_wanted_stage(v_key, p_body);
      perform app.dealwright_take_currency(v_key.workspace_id);
      select * into v_contact from public.dealwright_contacts
      where workspace_id = v_key.workspace_id and deleted_at is null and email <> '' and lower(email) = lower(trim(p_body ->> 'contact_email'))
      order by created_at limit 1;
      insert into public.dealwright_deals (workspace_id, pipeline_id, stage_id, title, value, currency, priority, owner_id, contact_id, contact_name,
        contact_email, company_name, company_id, expected_close_date, notes, source_id, position)
      select v_key.workspace_id, s.pipeline_id, s.id, p_body ->> 'title', coalesce((p_body ->> 'value')::numeric, 0),
        app.dealwright_currency(v_key.workspace_id), coalesce(p_body ->> 'priority', 'medium'), v_owner_id, v_contact.id,
        coalesce(p_body ->> 'contact_name', v_contact.name), coalesce(p_body ->> 'contact_email', v_contact.email),
        coalesce(p_body ->> 'company_name', v_contact.company), coalesce(p_body ->> 'company_id', v_contact.company_id),
        (p_body ->> 'expected_close_date')::date, p_body ->> 'notes',
        -- By its id, which stays when it is renamed, or its name.
        (select id from public.dealwright_sources
          where workspace_id = v_key.workspace_id and lower(trim(p_body ->> 'source')) in (id::text, lower(name)) limit 1),
        (select coalesce(max(position), 0) + 1 from public.dealwright_deals where stage_id = s.id)
      from public.dealwright_stages s where s.id = v_stage_id
      returning * into v_deal;
    when 'update_deal' then
      update public.dealwright_deals set
        title = coalesce(p_body ->> 'title', title), value = coalesce((p_body ->> 'value')::numeric, value),
        priority = coalesce(p_body ->> 'priority', priority), outcome = coalesce(p_body ->> 'outcome', outcome),
        -- As likely as a new deal: what it was before is forgotten, and 100 % would fill the forecast.
        probability = case when outcome <> 'open' and p_body ->> 'outcome' = 'open' then 50 else probability end,
        notes = case when p_body ? 'notes' then p_body ->> 'notes' else notes end
      where id = v_deal.id returning * into v_deal;
    when 'move_deal_stage' then
      v_stage_id := app.dealwright_wanted_stage(v_key, p_body);
      update public.dealwright_deals set stage_id = v_stage_id where id = v_deal.id and stage_id <> v_stage_id;
      select * into v_deal from public.dealwright_deals where id = v_deal.id;
    when 'create_contact' then
      insert into public.dealwright_contacts (workspace_id, name, email, phone, company, company_id)
      values (v_key.workspace_id, p_body ->> 'name', coalesce(trim(p_body ->> 'email'), ''), coalesce(p_body ->> 'phone', ''),
        coalesce(p_body ->> 'company', ''), p_body ->> 'company_id') returning id into v_id;
      return jsonb_build_object('contact_id', v_id);
    when 'log_activity' then
      v_at := coalesce((p_body ->> 'scheduled_at')::timestamptz, now());
      insert into public.dealwright_activities (workspace_id, deal_id, type, title, description, scheduled_at, completed_at, created_by)
      values (v_key.workspace_id, v_deal.id, coalesce(p_body ->> 'type', 'note'), p_body ->> 'title', coalesce(p_body ->> 'description', ''),
        v_at, case when v_at <= now() then v_at end, v_owner_id) returning id into v_id;
      return jsonb_build_object('activity_id', v_id, 'deal_id', v_deal.id);
  end case;
  return jsonb_build_object('deal_id', v_deal.id, 'pipeline_id', v_deal.pipeline_id, 'stage_id', v_deal.stage_id, 'outcome', v_deal.outcome);
end $$;

select app.offer('public.dealwright_act(uuid,text,jsonb)', 'service_role');

create or replace function app.enter_expense(p public.sharewick_journal_postings, c public.sharewick_companies) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_day constant date := make_date(p.period_year, p.period_month, 1) + interval '1 month - 1 day';
  v_name constant text := 'Stock-based compensation, ' || to_char(v_day, 'FMMonth YYYY');
  v_is_back constant boolean := p.kind = 'sbc_reversal';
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
    return app.reverse_entry(v_old.journal_entry_id, v_day, p.payload ->> 'reason');
  end if;

  if c.ledgra_sbc_expense_account_id is null or c.ledgra_apic_account_id is null then
    raise exception 'Choose the accounts for expense and equity first.' using errcode = '23514';
  end if;
  v_entry := app.post_entry(c.ledgra_company_id,
    jsonb_build_object('date', v_day, 'description', v_name, 'source_type', 'stock_compensation', 'source_id', p.id,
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
set check_function_bodies = on;
-- End of the functions.
