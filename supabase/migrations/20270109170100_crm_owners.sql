-- A proposal carries its sender's logo along.
alter table public.dealwright_deal_shares drop constraint modest_texts;
alter table public.dealwright_deal_shares add constraint modest_texts check (
  length(title) <= 1000 and length(description) <= 200000 and length(branding::text) + length(settings::text) <= 220000) not valid;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.dealwright_complete_deal() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_was constant text := case when tg_op = 'UPDATE' then old.outcome else 'open' end;
  v_is_moved boolean := true;
  v_stage public.dealwright_stages;
  v_last_id uuid;
  v_day date;
  v_rated text;
begin
  if tg_op = 'INSERT' then
    -- A file brings its own days; what somebody adds begins now.
    if new.is_imported then
      new.created_at := least(new.created_at, new.closed_at, now());
    elsif auth.uid() is not null then
      new.created_at := now();
    end if;
    new.stage_entered_at := least(greatest(coalesce(case when new.is_imported then new.stage_entered_at end, new.created_at), new.created_at), now());
    new.closed_rates := '{}';
  else
    new.closed_rates := old.closed_rates;
    if not app.is_quiet() then
      new.created_at := old.created_at;
      new.stage_entered_at := old.stage_entered_at;
      new.closed_stage_id := old.closed_stage_id;
      new.closed_probability := old.closed_probability;
    end if;
    v_is_moved := new.stage_id <> old.stage_id;
  end if;

  if v_is_moved or new.pipeline_id <> old.pipeline_id then
    select * into v_stage from public.dealwright_stages where workspace_id = new.workspace_id and id in (
      -- Written without a connection, it may name a stage whose deals went on in another one meanwhile.
      new.stage_id, (select stage_id from public.dealwright_former_stages where id = new.stage_id and workspace_id = new.workspace_id))
    order by id = new.stage_id desc limit 1;
    if v_stage.id is null then
      raise exception 'This stage is no longer there. Choose another one.' using errcode = 'PT422';
    end if;
    new.stage_id := v_stage.id;
    new.pipeline_id := v_stage.pipeline_id;
  end if;
  v_last_id := app.dealwright_last_stage(new.pipeline_id);
  -- Whatever leads into the last stage wins the deal: left open there, it would count as still to be sold.
  if v_is_moved and new.stage_id = v_last_id and new.outcome = v_was and v_was <> 'won' and not app.is_quiet()
    and not (tg_op = 'INSERT' and new.is_imported)
    and exists (select from public.dealwright_stages where pipeline_id = new.pipeline_id and id <> v_last_id)
  then
    new.outcome := 'won';
  end if;

  if v_was = 'open' and new.outcome = 'open' then
    if tg_op = 'UPDATE' and v_is_moved and not app.is_quiet() then new.stage_entered_at := now(); end if;
  elsif v_was = 'open' then
    -- An import brings the stage in which it was closed there.
    new.closed_stage_id := case when tg_op = 'UPDATE' and not app.is_quiet() then old.stage_id else coalesce(new.closed_stage_id, new.stage_id) end;
    if tg_op = 'UPDATE' then new.closed_probability := old.probability; end if;
  elsif new.outcome <> v_was and new.outcome <> 'won' and not v_is_moved then
    -- Back to where it was closed, unless somebody chose another stage.
    select id into new.stage_id from public.dealwright_stages
    where pipeline_id = new.pipeline_id and (id <> v_last_id or id = old.stage_id)
    order by id <> v_last_id desc, id = coalesce(old.closed_stage_id, old.stage_id) desc, position desc, id desc limit 1;
  end if;
  if v_was <> 'open' and new.outcome = 'open' then
    -- The time between doesn't count.
    new.stage_entered_at := case when new.stage_id = old.closed_stage_id
      then least(old.stage_entered_at + greatest(now() - old.closed_at, '0'), now()) else now() end;
    new.probability := coalesce(old.closed_probability, case when new.probability = old.probability then 50 else new.probability end);
    new.closed_stage_id := null;
    new.closed_probability := null;
    new.closed_at := null;
    new.outcome_reason := null;
  elsif new.outcome <> v_was then
    new.closed_at := coalesce(new.closed_at, now());
    -- Why it was lost is no reason for its being won.
    if v_was <> 'open' and new.outcome_reason is not distinct from old.outcome_reason then new.outcome_reason := null; end if;
    if not (tg_op = 'INSERT' and new.is_imported) then
      new.probability := case new.outcome when 'won' then 100 else 0 end;
      if new.outcome = 'won' then new.stage_id := v_last_id; end if;
    end if;
  end if;
  if new.contact_id is not null and (tg_op = 'INSERT' or new.contact_id is distinct from old.contact_id) then
    new.contact_id := app.dealwright_current('public.dealwright_contacts', new.contact_id, new.workspace_id);
  end if;
  new.outcome_when_deleted := case when new.deleted_at is null or tg_op = 'INSERT' then null
    when old.deleted_at is null then old.outcome else old.outcome_when_deleted end;

  if new.outcome = 'open' then
    new.closed_rate := null;
    new.closed_currency := null;
  else
    -- What a closed deal was worth stays, also for whoever reopens it for a correction, or returns to a former currency.
    new.closed_currency := app.dealwright_currency(new.workspace_id);
    if new.currency = new.closed_currency then
      new.closed_rate := 1;
    elsif tg_op = 'UPDATE' and old.closed_rate is not null
      and (old.currency, old.closed_currency, old.closed_at) is not distinct from (new.currency, new.closed_currency, new.closed_at) then
      new.closed_rate := old.closed_rate;
    else
      v_day := app.dealwright_day(new.workspace_id, new.closed_at);
      v_rated := concat_ws(' ', new.currency, new.closed_currency, v_day);
      new.closed_rate := coalesce((new.closed_rates ->> v_rated)::numeric,
        app.dealwright_rate(new.workspace_id, new.currency, new.closed_currency, v_day));
      if new.closed_rate is not null then new.closed_rates := new.closed_rates || jsonb_build_object(v_rated, new.closed_rate); end if;
    end if;
  end if;
  return new;
end $$;

create or replace function app.dealwright_follow_deal() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_is_back constant boolean := tg_op = 'UPDATE' and old.deleted_at is not null and new.deleted_at is null;
  -- What happened to a deleted deal was told to nobody, and is news when it comes back.
  v_was constant text := case when v_is_back then coalesce(old.outcome_when_deleted, old.outcome) when tg_op = 'UPDATE' then old.outcome else 'open' end;
  v_owner constant uuid := case when tg_op = 'UPDATE' then old.owner_id end;
  v_has_moved constant boolean := tg_op = 'UPDATE' and new.stage_id <> old.stage_id;
  v_stage text;
begin
  if app.is_quiet() or new.merged_into is not null then return null; end if;
  -- Also of a deleted deal, which may come back.
  if v_has_moved then
    select name into v_stage from public.dealwright_stages where id = new.stage_id;
    insert into public.dealwright_activities (workspace_id, deal_id, type, title, completed_at, stage_id, created_by)
    values (new.workspace_id, new.id, 'stage_change', 'Moved to ' || v_stage, now(), new.stage_id, auth.uid());
  end if;
  if v_is_back then
    -- What a reset hid together with it.
    update public.dealwright_activities set deleted_at = null where deal_id = new.id and workspace_id = new.workspace_id and deleted_at = old.deleted_at;
    update public.dealwright_contacts set deleted_at = null
    where id = new.contact_id and workspace_id = new.workspace_id and deleted_at = old.deleted_at and merged_into is null;
  end if;
  -- A deleted deal's mails and rules end when the next of them is due, so that "Undo" brings them back as well.
  if new.deleted_at is not null or tg_op = 'INSERT' and new.is_imported then return null; end if;

  -- Reopened, or lost after all: nobody is thanked for an order that was taken back.
  if new.outcome <> v_was then
    update public.dealwright_runs set status = 'ended' where deal_id = new.id and status = 'active' and outcome = v_was and outcome <> 'open';
  end if;
  if tg_op = 'INSERT' then
    perform app.happened(new, 'created');
    perform app.dealwright_start_rules(new, 'deal_created');
  elsif v_has_moved then
    perform app.happened(new, 'stage_changed', '{}', jsonb_build_object('stage', v_stage));
    perform app.dealwright_start_rules(new, 'stage_changed');
  end if;
  if new.outcome <> v_was and new.outcome <> 'open' then
    perform app.dealwright_end_runs(new.id, 'sequence');
    perform app.happened(new, new.outcome, '{}',
      jsonb_build_object('outcome', new.outcome, 'deal', jsonb_build_object('reason', new.outcome_reason)));
    perform app.dealwright_start_rules(new, 'deal_' || new.outcome);
  elsif new.outcome = 'open' and (tg_op = 'INSERT' or v_has_moved) then
    perform app.dealwright_start_triggers(new);
  end if;
  -- Whoever adds a deal has it, if nobody else does.
  if new.owner_id is distinct from v_owner and (tg_op = 'UPDATE' or new.owner_id is distinct from auth.uid()) then
    -- Of an update, people hear once for all its deals.
    perform app.happened(new, 'assigned', case when tg_op = 'INSERT' then app.dealwright_listeners(new.workspace_id, 'assigned', new.owner_id) end,
      jsonb_build_object('from', app.person_label(v_owner), 'to', app.person_label(new.owner_id), 'notice', 'A deal is yours now'));
  end if;
  return null;
end $$;

create or replace function app.dealwright_tell_owners() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if app.is_quiet() then return null; end if;
  perform app.notify(array_agg(after::public.dealwright_deals), 'assigned',
    app.dealwright_listeners(after.workspace_id, 'assigned', after.owner_id),
    '{"notice": "A deal is yours now", "notices": "%s deals are yours now"}')
  from after join before using (id)
  where after.owner_id <> coalesce(before.owner_id, '00000000-0000-0000-0000-000000000000') and after.deleted_at is null
  group by after.workspace_id, after.owner_id;
  return null;
end $$;

create or replace function app.dealwright_daily_rate(p_from text, p_to text, p_day date) returns numeric
language plpgsql stable security definer set search_path = '' as $$
declare
  v_day date;
  v_rate numeric;
begin
  -- Nearly always, the nearest day that knows the one knows the other as well. A file asks for thousands of them.
  select rate_date into v_day from (
    (select rate_date from public.ledgra_fx_rates
      where company_id is null and quote_currency = p_from and rate_date <= p_day order by rate_date desc limit 1)
    union all
    (select rate_date from public.ledgra_fx_rates
      where company_id is null and quote_currency = p_from and rate_date > p_day order by rate_date limit 1)
    union all
    (select rate_date from public.ledgra_fx_rates
      where company_id is null and quote_currency = p_to and base_currency = p_from and rate_date <= p_day order by rate_date desc limit 1)
    union all
    (select rate_date from public.ledgra_fx_rates
      where company_id is null and quote_currency = p_to and base_currency = p_from and rate_date > p_day order by rate_date limit 1)
  ) near order by abs(rate_date - p_day), rate_date limit 1;
  v_rate := app.dealwright_rate_of(p_from, p_to, v_day);
  if v_rate is not null or v_day is null then return v_rate; end if;
  -- Of a currency that is new here, only later days are known.
  select near.rate_date into v_day from (
    (select r.rate_date from public.ledgra_fx_rates r join public.ledgra_fx_rates o using (rate_date, base_currency)
      where r.company_id is null and r.quote_currency = p_from and o.company_id is null and o.quote_currency = p_to and rate_date <= p_day
      order by rate_date desc limit 1)
    union all
    (select r.rate_date from public.ledgra_fx_rates r join public.ledgra_fx_rates o using (rate_date, base_currency)
      where r.company_id is null and r.quote_currency = p_from and o.company_id is null and o.quote_currency = p_to and rate_date > p_day
      order by rate_date limit 1)
    union all
    (select rate_date from public.ledgra_fx_rates
      where company_id is null and quote_currency = p_from and base_currency = p_to and rate_date <= p_day order by rate_date desc limit 1)
    union all
    (select rate_date from public.ledgra_fx_rates
      where company_id is null and quote_currency = p_from and base_currency = p_to and rate_date > p_day order by rate_date limit 1)
    union all
    (select rate_date from public.ledgra_fx_rates
      where company_id is null and quote_currency = p_to and base_currency = p_from and rate_date <= p_day order by rate_date desc limit 1)
    union all
    (select rate_date from public.ledgra_fx_rates
      where company_id is null and quote_currency = p_to and base_currency = p_from and rate_date > p_day order by rate_date limit 1)
  ) near order by abs(rate_date - p_day), rate_date limit 1;
  return app.dealwright_rate_of(p_from, p_to, v_day);
end $$;

create or replace function app.dealwright_rate_of(p_from text, p_to text, p_day date) returns numeric
language plpgsql stable security definer set search_path = '' as $$
begin
  return coalesce(
    (select 1 / rate from public.ledgra_fx_rates
      where company_id is null and rate_date = p_day and base_currency = p_to and quote_currency = p_from limit 1),
    (select rate from public.ledgra_fx_rates
      where company_id is null and rate_date = p_day and base_currency = p_from and quote_currency = p_to limit 1),
    (select o.rate / r.rate from public.ledgra_fx_rates r
      join public.ledgra_fx_rates o on o.company_id is null and o.rate_date = p_day and o.base_currency = r.base_currency and o.quote_currency = p_to
      where r.company_id is null and r.rate_date = p_day and r.quote_currency = p_from order by r.base_currency limit 1));
end $$;

create or replace function app.dealwright_rate(p_workspace_id uuid, p_from text, p_to text, p_day date) returns numeric
language plpgsql stable security definer set search_path = '' as $$
begin
  if p_from = p_to then return 1; end if;
  return (with own as (
    select from_currency as source, to_currency as target, rate, 1 as place from public.dealwright_exchange_rates where workspace_id = p_workspace_id
    union all select to_currency, from_currency, 1 / rate, 2 from public.dealwright_exchange_rates where workspace_id = p_workspace_id
  )
  select coalesce(
    (select rate from own where source = p_from and target = p_to order by place limit 1),
    (select a.rate * b.rate from own a join own b on b.source = a.target
      where a.source = p_from and b.target = p_to order by a.place + b.place, a.target limit 1),
    app.dealwright_daily_rate(p_from, p_to, p_day),
    -- One that the daily rates don't know, by the workspace's rate into one that they do.
    (select worth from own cross join lateral (select rate * app.dealwright_daily_rate(target, p_to, p_day) as worth) w
      where source = p_from and worth is not null order by place, target limit 1),
    (select worth from own cross join lateral (select rate * app.dealwright_daily_rate(p_from, source, p_day) as worth) w
      where target = p_to and worth is not null order by place, source limit 1)
  ));
end $$;

create or replace function public.dealwright_rate_closed(p_workspace_id uuid) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  v_base constant text := app.dealwright_currency(p_workspace_id);
  v_rated constant text[] := array(select code from unnest(app.dealwright_currencies(p_workspace_id)) code
    where app.dealwright_rate(p_workspace_id, code, v_base, current_date) is not null);
  v_count int;
begin
  perform set_config('app.is_quiet', 'on', true);
  -- The rate itself follows from the row.
  update public.dealwright_deals set closed_currency = v_base where id in (
    select id from public.dealwright_deals
    where workspace_id = p_workspace_id and outcome <> 'open' and deleted_at is null and currency = any (v_rated)
      and (closed_rate is null or closed_currency is distinct from v_base) limit 200);
  get diagnostics v_count = row_count;
  perform set_config('app.is_quiet', '', true);
  return v_count = 200;
end $$;

select app.offer('public.dealwright_rate_closed(uuid)', 'service_role');

create or replace function public.dealwright_snapshot(p_pipeline_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform app.dealwright_require((select workspace_id from public.dealwright_pipelines where id = p_pipeline_id), 'editor');
  perform app.dealwright_snapshot_of(p_pipeline_id);
end $$;

select app.offer('public.dealwright_snapshot(uuid)', 'authenticated');

create or replace function public.dealwright_share_deal(
  p_deal_id uuid, p_title text, p_description text, p_branding jsonb, p_settings jsonb, p_attachment_ids uuid[], p_expires_at timestamptz
) returns text language plpgsql security definer set search_path = '' as $$
declare
  v public.dealwright_deals;
  v_token text;
begin
  select * into v from public.dealwright_deals where id = p_deal_id and deleted_at is null;
  perform app.dealwright_require(v.workspace_id, 'editor');
  -- The customer's browser shows them as they are: a picture that comes along, and a colour.
  if coalesce(p_branding ->> 'logoUrl', '') !~ '^(data:image/png;base64,[A-Za-z0-9+/=]+)?$' or length(p_branding ->> 'logoUrl') > 200000 then
    raise exception 'This logo can’t be used. Choose a smaller picture.' using errcode = 'PT422';
  elsif coalesce(p_branding ->> 'accentColor', '#14b8a6') !~ '^#[0-9a-fA-F]{6}$' then
    raise exception 'This is no colour.' using errcode = 'PT422';
  end if;
  insert into public.dealwright_deal_shares (workspace_id, deal_id, title, description, branding, settings, expires_at, deal_snapshot)
  select v.workspace_id, v.id, coalesce(nullif(trim(p_title), ''), v.title || ' — Proposal'), coalesce(p_description, ''),
    jsonb_build_object('companyName', coalesce(v.company_name, ''), 'logoUrl', '', 'accentColor', '#14b8a6') || coalesce(p_branding, '{}'),
    '{"showValue": true, "showTimeline": true, "showDocuments": true, "requireApproval": false, "allowComments": true}' || coalesce(p_settings, '{}'),
    p_expires_at, jsonb_build_object(
      'deal', jsonb_build_object('title', v.title, 'value', v.value, 'currency', v.currency, 'contactName', coalesce(v.contact_name, ''),
        'contactEmail', coalesce(v.contact_email, ''), 'companyName', coalesce(v.company_name, ''), 'probability', v.probability,
        'expectedCloseDate', coalesce(v.expected_close_date::text, ''), 'createdAt', v.created_at, 'notes', coalesce(v.notes, ''),
        'labels', v.labels, 'priority', v.priority, 'outcome', v.outcome),
      'stage', (select jsonb_build_object('name', name, 'color', color, 'order', position) from public.dealwright_stages where id = v.stage_id),
      'stages', (select jsonb_agg(jsonb_build_object('name', name, 'color', color, 'order', position) order by position)
        from public.dealwright_stages where pipeline_id = v.pipeline_id),
      'recentActivities', (select coalesce(jsonb_agg(jsonb_build_object('type', type, 'title', title, 'scheduledAt', scheduled_at) order by scheduled_at desc), '[]')
        from (select * from public.dealwright_activities where deal_id = v.id and workspace_id = v.workspace_id and type <> 'stage_change'
          order by scheduled_at desc limit 20) a),
      'nextSteps', (select coalesce(jsonb_agg(jsonb_build_object('title', title, 'description', description, 'dueDate', scheduled_at, 'completed', false) order by scheduled_at), '[]')
        from (select * from public.dealwright_activities where deal_id = v.id and workspace_id = v.workspace_id and type = 'task' and completed_at is null
          order by scheduled_at limit 10) a),
      'documents', (select coalesce(jsonb_agg(jsonb_build_object('id', id, 'name', file_name, 'size', file_size, 'key', file_key) order by created_at), '[]')
        from public.dealwright_deal_attachments where deal_id = v.id and id = any (p_attachment_ids)))
  returning share_token into v_token;
  return v_token;
end $$;

select app.offer('public.dealwright_share_deal(uuid,text,text,jsonb,jsonb,uuid[],timestamptz)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

create trigger tell_owners after update on public.dealwright_deals referencing old table as before new table as after
  for each statement execute function app.dealwright_tell_owners();
