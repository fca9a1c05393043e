-- The first pipeline of a workspace, made once, whoever opens the app first. Deals begin in the currency that the
-- workspace's first company has in another app.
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

create or replace function app.dealwright_add_pipeline(p_workspace_id uuid, p_name text) returns uuid
language plpgsql security definer set search_path = '' as $$
declare v_id uuid;
begin
  insert into public.dealwright_pipelines (workspace_id, name, position)
  select p_workspace_id, trim(p_name), count(*) from public.dealwright_pipelines where workspace_id = p_workspace_id returning id into v_id;
  insert into public.dealwright_stages (workspace_id, pipeline_id, name, color, position)
  select p_workspace_id, v_id, name, color, n - 1 from unnest(
    array['Lead', 'Qualified', 'Proposal', 'Negotiation', 'Won'],
    array['#64748b', '#3b82f6', '#8b5cf6', '#f59e0b', '#10b981']) with ordinality s (name, color, n);
  return v_id;
end $$;

create or replace function public.dealwright_create_pipeline(p_workspace_id uuid, p_name text) returns uuid
language plpgsql security definer set search_path = '' as $$
begin
  perform app.dealwright_require(p_workspace_id, 'admin');
  return app.dealwright_add_pipeline(p_workspace_id, p_name);
end $$;
select app.offer('public.dealwright_create_pipeline(uuid,text)', 'authenticated');

-- Deleted deals may still come back, so they don't hold a stage but move to another one.
create or replace function app.dealwright_clear_stage() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_other constant uuid := (
  select id from public.dealwright_stages where pipeline_id = old.pipeline_id and id <> old.id order by position, id limit 1);
begin
  if v_other is not null then
    update public.dealwright_deals set stage_id = v_other where stage_id = old.id and deleted_at is not null;
  end if;
  return old;
end $$;

-- Deletes a pipeline that holds no deals any more, but never the last one.
create or replace function public.dealwright_delete_pipeline(p_pipeline_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_workspace_id uuid;
begin
  select workspace_id into v_workspace_id from public.dealwright_pipelines where id = p_pipeline_id for update;
  perform app.dealwright_require(v_workspace_id, 'admin');
  if exists (select from public.dealwright_deals where pipeline_id = p_pipeline_id and deleted_at is null) then
    raise exception 'This pipeline still holds deals. Move or merge them into another one first.' using errcode = 'PT409';
  elsif not exists (select from public.dealwright_pipelines where workspace_id = v_workspace_id and id <> p_pipeline_id) then
    raise exception 'This is the only pipeline.' using errcode = 'PT409';
  end if;
  -- Whoever fills in a form on a website still reaches somebody.
  update public.dealwright_api_keys set scopes = array_replace(scopes, p_pipeline_id::text, (
    select id::text from public.dealwright_pipelines where workspace_id = v_workspace_id and id <> p_pipeline_id order by position, created_at, id limit 1))
  where workspace_id = v_workspace_id and permissions ? 'form';
  perform set_config('app.is_quiet', 'on', true);
  perform app.dealwright_keep_deleted(p_pipeline_id, (
    select id from public.dealwright_pipelines where workspace_id = v_workspace_id and id <> p_pipeline_id order by position, created_at, id limit 1));
  delete from public.dealwright_pipelines where id = p_pipeline_id;
  perform set_config('app.is_quiet', '', true);
end $$;
select app.offer('public.dealwright_delete_pipeline(uuid)', 'authenticated');

-- Deals that were deleted don't hold a pipeline, but can still come back: into the first stage of another one.
create or replace function app.dealwright_keep_deleted(p_pipeline_id uuid, p_target_id uuid) returns void
language sql security definer set search_path = '' as $$
  update public.dealwright_deals set (pipeline_id, stage_id) = (
    select pipeline_id, id from public.dealwright_stages where pipeline_id = p_target_id order by position, id limit 1)
  where pipeline_id = p_pipeline_id;
  select app.dealwright_hand_on_stage(s.id, (select id from public.dealwright_stages where pipeline_id = p_target_id order by position, id limit 1))
  from public.dealwright_stages s
  where s.pipeline_id = p_pipeline_id and not exists (select from public.dealwright_former_stages where id = s.id);
$$;

-- Deals that somebody still writes into a stage that is gone belong into the one that took over.
create or replace function app.dealwright_hand_on_stage(p_source_id uuid, p_target_id uuid) returns void
language sql security definer set search_path = '' as $$
  update public.dealwright_former_stages set stage_id = p_target_id where stage_id = p_source_id;
  insert into public.dealwright_former_stages (id, workspace_id, stage_id)
  select p_source_id, workspace_id, id from public.dealwright_stages where id = p_target_id
  on conflict (id) do update set stage_id = excluded.stage_id;
$$;

-- A new stage comes before the last one, which is that of the deals that were won.
create or replace function app.dealwright_place_stage() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_place int;
begin
  update public.dealwright_stages set position = position + 1 where id = app.dealwright_last_stage(new.pipeline_id)
  returning position - 1 into v_place;
  new.position := coalesce(v_place, new.position);
  return new;
end $$;

-- Puts one stage in the place of another, in everything that names it.
create or replace function app.dealwright_replace_stage(p_workspace_id uuid, p_source_id uuid, p_target_id uuid) returns void
language sql security definer set search_path = '' as $$
  update public.dealwright_deals set stage_id = p_target_id, pipeline_id = (select pipeline_id from public.dealwright_stages where id = p_target_id)
  where stage_id = p_source_id;
  update public.dealwright_deals set closed_stage_id = p_target_id where workspace_id = p_workspace_id and closed_stage_id = p_source_id;
  select app.dealwright_hand_on_stage(p_source_id, p_target_id);
  update public.dealwright_activities set stage_id = p_target_id where workspace_id = p_workspace_id and stage_id = p_source_id;
  update public.dealwright_stage_triggers set stage_id = p_target_id where stage_id = p_source_id;
  update public.dealwright_outside_records set record_id = p_target_id where workspace_id = p_workspace_id and record_id = p_source_id;
  -- But for whoever signed a rule: a stage can be added under any id, also under somebody's.
  update public.dealwright_settings set value = regexp_replace(value::text, '(?<!"written_by": ")' || p_source_id, p_target_id::text, 'g')::jsonb
  where workspace_id = p_workspace_id and strpos(value::text, p_source_id::text) > 0;
$$;

-- Deletes a stage; its deals go on in another one of the pipeline.
create or replace function public.dealwright_delete_stage(p_stage_id uuid, p_target_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_stage public.dealwright_stages;
begin
  select * into v_stage from public.dealwright_stages where id = p_stage_id for update;
  perform app.dealwright_require(v_stage.workspace_id, 'admin');
  if not exists (select from public.dealwright_stages where id = p_target_id and pipeline_id = v_stage.pipeline_id and id <> p_stage_id) then
    raise exception 'Choose another stage of this pipeline for its deals.' using errcode = 'PT422';
  end if;
  perform set_config('app.is_quiet', 'on', true);
  perform app.dealwright_replace_stage(v_stage.workspace_id, p_stage_id, p_target_id);
  delete from public.dealwright_stages where id = p_stage_id;
  perform set_config('app.is_quiet', '', true);
end $$;
select app.offer('public.dealwright_delete_stage(uuid,uuid)', 'authenticated');

-- The stages of a pipeline in their new order.
create or replace function public.dealwright_order_stages(p_pipeline_id uuid, p_stage_ids uuid[]) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform app.dealwright_require((select workspace_id from public.dealwright_pipelines where id = p_pipeline_id for update), 'admin');
  -- One that a colleague added meanwhile comes last.
  update public.dealwright_stages s set position = n.position
  from (select id, row_number() over (order by array_position(p_stage_ids, id) nulls last, position, id) - 1 as position
    from public.dealwright_stages where pipeline_id = p_pipeline_id) n
  where s.id = n.id and s.position <> n.position;
end $$;
select app.offer('public.dealwright_order_stages(uuid,uuid[])', 'authenticated');

-- ---------------------------------------------------------------- days

create or replace function app.dealwright_zone(p_workspace_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select timezone from public.workspaces where id = p_workspace_id
$$;

-- The workspace's day of a moment.
create or replace function app.dealwright_day(p_workspace_id uuid, p_at timestamptz default now()) returns date
language sql stable security definer set search_path = '' as $$
  select (p_at at time zone coalesce(app.dealwright_zone(p_workspace_id), 'UTC'))::date
$$;

-- ---------------------------------------------------------------- currencies

-- The currency of a workspace's books, else that of its shares; null while it has neither.
create or replace function app.company_currency(p_workspace_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select currency from (
    select 1 as place, base_currency as currency, created_at, id from public.ledgra_companies
    where workspace_id = p_workspace_id and settings -> 'demo' is null
    union all
    select 2, s.settings ->> 'currency', c.created_at, c.id from public.sharewick_companies c
    join public.sharewick_settings s on s.company_id = c.id
    where c.workspace_id = p_workspace_id and s.settings -> 'demo' is null
  ) known
  where currency ~ '^[A-Z]{3}$' order by place, created_at, id limit 1
$$;

-- In which new records begin.
create or replace function public.company_currency(p_workspace_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select app.company_currency(p_workspace_id) where p_workspace_id = any (app.my_workspaces())
$$;
select app.offer('public.company_currency(uuid)', 'authenticated');

-- Deals begin in it, also where the company came after the pipeline. What somebody chose stays, and so does the currency of a
-- workspace that has deals.
create or replace function app.dealwright_take_currency(p_workspace_id uuid) returns void
language sql security definer set search_path = '' as $$
  insert into public.dealwright_settings (workspace_id, key, value)
  select p_workspace_id, 'currency', to_jsonb(currency) from app.company_currency(p_workspace_id) currency
  where currency is not null and not exists (select from public.dealwright_deals where workspace_id = p_workspace_id)
  on conflict (workspace_id, key) do nothing
$$;

-- Other apps sum up in it too, perhaps before anybody has opened this one.
create or replace function app.dealwright_currency(p_workspace_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select coalesce((
    select value #>> '{}' from public.dealwright_settings
    where workspace_id = p_workspace_id and key = 'currency' and value #>> '{}' ~ '^[A-Z]{3}$'),
    case when not exists (select from public.dealwright_deals where workspace_id = p_workspace_id) then app.company_currency(p_workspace_id) end,
    'USD')
$$;

-- What one unit of a currency was worth in another on the day nearest to this one of which that is known.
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

-- That of one day: by a rate between the two, or by those that both have into a third one.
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

-- What one unit of a currency is worth in another on a day: by the workspace's own rates, else by the daily ones.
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

-- Gives closed deals their rate that came before one was known, or before the workspace's new currency: some at a
-- time. Answers whether there may be more.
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

-- The workspace counts in another currency, or knows another rate.
create or replace function app.dealwright_plan_rates() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.wake_work('dealwright-closed', now(), jsonb_build_object('workspace_id', new.workspace_id));
  return null;
end $$;

-- In what the workspace sells, pays for its leads, sets its goals and writes the conditions of its rules.
create or replace function app.dealwright_currencies(p_workspace_id uuid) returns text[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(currency), '{}') from (
    select currency from public.dealwright_deals where workspace_id = p_workspace_id
    union select currency from public.dealwright_sources where workspace_id = p_workspace_id
    union select code #>> '{}' from public.dealwright_settings, jsonb_path_query(value, '$.**.currency') code
    where workspace_id = p_workspace_id and key in ('goals', 'automations')) used
  where currency ~ '^[A-Z]{3}$'
$$;

-- Today's rates of the workspace's currencies, and into which one they lead. Those without one are left out.
create or replace function public.dealwright_rates(p_workspace_id uuid) returns table (currency text, rate numeric, base text)
language plpgsql security definer set search_path = '' as $$
declare
  v_base constant text := app.dealwright_currency(p_workspace_id);
  v_used text[];
  v_missing text;
begin
  perform app.dealwright_require(p_workspace_id, 'viewer');
  v_used := app.dealwright_currencies(p_workspace_id);
  if v_used <> '{}' and not v_used <@ array[v_base] then
    select string_agg(' ' || code, '' order by code) into v_missing from unnest(v_used) code
    where app.dealwright_rate(p_workspace_id, code, v_base, current_date) is null;
    -- Once a day, and once more for a currency that came later: its deals would be missing in all sums until tomorrow.
    perform public.schedule_work('dealwright-rates', jsonb_build_object('currency', v_base, 'used', v_used, 'workspace_id', p_workspace_id),
      now(), p_workspace_id || ' ' || v_base || ' ' || (now() at time zone 'UTC')::date || coalesce(v_missing, ''));
  end if;
  return query select known.code, known.value, v_base from (
    select code, app.dealwright_rate(p_workspace_id, code, v_base, current_date) as value from unnest(v_used) code) known
  where known.value is not null;
end $$;
select app.offer('public.dealwright_rates(uuid)', 'authenticated');

-- ---------------------------------------------------------------- each day

create or replace function app.dealwright_snapshot_of(p_pipeline_id uuid) returns void
language sql security definer set search_path = '' as $$
  with deal as (
    select d.stage_id, d.outcome, d.probability, to_char(case d.outcome when 'open' then d.expected_close_date
        when 'won' then app.dealwright_day(d.workspace_id, d.closed_at) end, 'YYYY-MM') as month,
      d.value * coalesce(case when d.closed_currency = base.code then d.closed_rate end, app.dealwright_rate(
        d.workspace_id, d.currency, base.code, app.dealwright_day(d.workspace_id, coalesce(d.closed_at, now()))), 0) as value
    from public.dealwright_deals d join public.dealwright_pipelines p on p.id = d.pipeline_id
    cross join lateral (select app.dealwright_currency(p.workspace_id) as code) base
    where d.pipeline_id = p_pipeline_id and d.deleted_at is null
  )
  insert into public.dealwright_pipeline_snapshots (workspace_id, pipeline_id, snapshot_date, currency, forecast, stage_data, total_deals,
    total_value, weighted_value, open_deals, won_deals, lost_deals, won_value, win_rate)
  select p.workspace_id, p.id, app.dealwright_day(p.workspace_id), app.dealwright_currency(p.workspace_id), (
      select coalesce(jsonb_agg(jsonb_build_object('month', month, 'expected', expected) order by month), '[]') from (
        -- What was won before is in no month to come.
        select month, sum(case outcome when 'won' then value else value * probability / 100 end) as expected from deal
        where month >= to_char(app.dealwright_day(p.workspace_id), 'YYYY-MM')
          and month < to_char(app.dealwright_day(p.workspace_id) + interval '12 months', 'YYYY-MM')
        group by 1) m), (
      select coalesce(jsonb_agg(jsonb_build_object('stageId', s.id, 'dealCount', f.count, 'value', f.value) order by s.position), '[]')
      from public.dealwright_stages s cross join lateral (
        select count(*) as count, coalesce(sum(value), 0) as value from deal where stage_id = s.id and outcome = 'open') f
      where s.pipeline_id = p.id),
    t.total, t.value, t.weighted, t.open, t.won, t.lost, t.won_value, coalesce(round(t.won * 100.0 / nullif(t.won + t.lost, 0)), 0)
  from public.dealwright_pipelines p cross join (
    select count(*) as total, coalesce(sum(value) filter (where outcome = 'open'), 0) as value,
      coalesce(sum(value * probability / 100) filter (where outcome = 'open'), 0) as weighted,
      count(*) filter (where outcome = 'open') as open, count(*) filter (where outcome = 'won') as won,
      count(*) filter (where outcome = 'lost') as lost, coalesce(sum(value) filter (where outcome = 'won'), 0) as won_value
    from deal) t
  where p.id = p_pipeline_id
  on conflict (pipeline_id, snapshot_date) do update set currency = excluded.currency, forecast = excluded.forecast, stage_data = excluded.stage_data, total_deals = excluded.total_deals,
    total_value = excluded.total_value, weighted_value = excluded.weighted_value, open_deals = excluded.open_deals,
    won_deals = excluded.won_deals, lost_deals = excluded.lost_deals, won_value = excluded.won_value, win_rate = excluded.win_rate
$$;

create or replace function public.dealwright_snapshot(p_pipeline_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform app.dealwright_require((select workspace_id from public.dealwright_pipelines where id = p_pipeline_id), 'editor');
  perform app.dealwright_snapshot_of(p_pipeline_id);
end $$;
select app.offer('public.dealwright_snapshot(uuid)', 'authenticated');

-- What each past month was to bring, as it looked when the month began. Months that nobody looked at then are left out.
create or replace function public.dealwright_forecasts(p_pipeline_id uuid) returns table (month text, expected numeric)
language plpgsql security definer set search_path = '' as $$
declare v_workspace_id constant uuid := (select p.workspace_id from public.dealwright_pipelines p where p.id = p_pipeline_id);
begin
  perform app.dealwright_require(v_workspace_id, 'viewer');
  return query select distinct on (f.month) f.month,
    f.expected * app.dealwright_rate(v_workspace_id, s.currency, app.dealwright_currency(v_workspace_id), s.snapshot_date)
  from public.dealwright_pipeline_snapshots s cross join jsonb_to_recordset(s.forecast) f (month text, expected numeric)
  where s.pipeline_id = p_pipeline_id and s.snapshot_date between (f.month || '-01')::date - 7 and (f.month || '-01')::date + 6
    and s.snapshot_date > current_date - 400
  order by f.month, abs(s.snapshot_date - (f.month || '-01')::date), s.snapshot_date;
end $$;
select app.offer('public.dealwright_forecasts(uuid)', 'authenticated');

-- Early on the workspace's next day. The work knows up to which day people were reminded.
create or replace function app.dealwright_plan_day(p_workspace_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_today constant date := app.dealwright_day(p_workspace_id);
  v_due constant timestamptz := (v_today + 1 + time '05:00') at time zone coalesce(app.dealwright_zone(p_workspace_id), 'UTC');
begin
  perform public.schedule_work('dealwright-daily', jsonb_build_object('workspace_id', id, 'since', v_today), v_due,
    id || ' ' || extract(epoch from v_due)::bigint)
  from public.workspaces where id = p_workspace_id;
end $$;

create or replace function app.dealwright_plan_days() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.dealwright_plan_day(new.workspace_id);
  return null;
end $$;

-- Figures of the day, and what was deleted a month ago goes for good. Answers with the people who want a digest.
create or replace function public.dealwright_daily(p_workspace_id uuid, p_since date default null) returns uuid[]
language plpgsql security definer set search_path = '' as $$
begin
  if not exists (select from public.workspaces where id = p_workspace_id) then return '{}'; end if;
  perform app.dealwright_remind(p_workspace_id, coalesce(p_since, app.dealwright_day(p_workspace_id) - 1));
  perform app.dealwright_snapshot_of(id) from public.dealwright_pipelines where workspace_id = p_workspace_id;
  delete from public.dealwright_deals where workspace_id = p_workspace_id and deleted_at is not null
    and updated_at < now() - case when merged_into is null then interval '30 days' else interval '90 days' end;
  delete from public.dealwright_contacts where workspace_id = p_workspace_id and deleted_at is not null
    and updated_at < now() - case when merged_into is null then interval '30 days' else interval '90 days' end;
  delete from public.dealwright_activities where workspace_id = p_workspace_id and deleted_at is not null and updated_at < now() - interval '30 days';
  delete from public.dealwright_merge_changes c using public.dealwright_merges m
  where m.id = c.merge_id and m.workspace_id = p_workspace_id and m.created_at < now() - interval '30 days';
  delete from public.dealwright_api_logs where workspace_id = p_workspace_id and created_at < now() - interval '90 days';
  return array(
    select p.user_id from public.dealwright_notification_prefs p
    join public.workspace_members m using (user_id, workspace_id)
    where p.workspace_id = p_workspace_id and m.role <> 'guest' and p.email_digest
      and (p.digest_frequency = 'daily' or extract(isodow from app.dealwright_day(p_workspace_id)) = 1));
end $$;
select app.offer('public.dealwright_daily(uuid,date)', 'service_role');

-- What somebody's own deals ask for today, as the workspace counts its days.
create or replace function public.dealwright_digest(p_workspace_id uuid, p_user_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  with today as (
    select app.dealwright_day(p_workspace_id) as day, coalesce(app.dealwright_zone(p_workspace_id), 'UTC') as zone
  ), own as (
    select * from public.dealwright_deals
    where workspace_id = p_workspace_id and owner_id = p_user_id and outcome = 'open' and deleted_at is null
  )
  select jsonb_build_object(
    'closing', (select coalesce(jsonb_agg(jsonb_build_object('title', title, 'day', expected_close_date) order by expected_close_date), '[]')
      from (select own.* from own, today where expected_close_date <= day + 7 order by expected_close_date limit 20) d),
    'due', (select coalesce(jsonb_agg(jsonb_build_object('title', title, 'day', (scheduled_at at time zone zone)::date) order by scheduled_at), '[]')
      from (select a.*, zone from today, public.dealwright_activities a join own on own.id = a.deal_id and own.workspace_id = a.workspace_id
        where a.completed_at is null and a.deleted_at is null and a.scheduled_at < (day + 1)::timestamp at time zone zone and a.type <> 'stage_change' order by a.scheduled_at limit 20) a))
$$;
select app.offer('public.dealwright_digest(uuid,uuid)', 'service_role');
