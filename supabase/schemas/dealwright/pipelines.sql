-- The first pipeline of a workspace, made once, whoever opens the app first. Deals begin in the currency that the
-- workspace's first company has in another app.
create or replace function public.dealwright_begin(p_workspace_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_currency text;
begin
  perform app.dealwright_require(p_workspace_id, 'editor');
  perform from public.workspaces where id = p_workspace_id for update;
  if exists (select from public.dealwright_pipelines where workspace_id = p_workspace_id) then return; end if;
  perform app.dealwright_add_pipeline(p_workspace_id, 'Sales');
  select currency into v_currency from (
    select base_currency as currency, created_at from public.ledgra_companies
    where workspace_id = p_workspace_id and settings -> 'demo' is null
    union all
    select s.settings ->> 'currency', c.created_at from public.sharewick_companies c
    join public.sharewick_settings s on s.company_id = c.id
    where c.workspace_id = p_workspace_id and s.settings -> 'demo' is null
  ) known where currency ~ '^[A-Z]{3}$' order by created_at limit 1;
  if v_currency is not null then
    insert into public.dealwright_settings (workspace_id, key, value)
    values (p_workspace_id, 'currency', to_jsonb(v_currency)) on conflict (workspace_id, key) do nothing;
  end if;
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
  delete from public.dealwright_deals where pipeline_id = p_pipeline_id;
  delete from public.dealwright_pipelines where id = p_pipeline_id;
end $$;
select app.offer('public.dealwright_delete_pipeline(uuid)', 'authenticated');

-- ---------------------------------------------------------------- currencies

create or replace function app.dealwright_currency(p_workspace_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select coalesce((
    select value #>> '{}' from public.dealwright_settings
    where workspace_id = p_workspace_id and key = 'currency' and value #>> '{}' ~ '^[A-Z]{3}$'), 'USD')
$$;

-- What one unit of a currency is worth in another on a day: by the workspace's own rate, else by the daily ones.
create or replace function app.dealwright_rate(p_workspace_id uuid, p_from text, p_to text, p_day date) returns numeric
language sql stable security definer set search_path = '' as $$
  select case when p_from = p_to then 1 else coalesce(
    (select rate from public.dealwright_exchange_rates where workspace_id = p_workspace_id and from_currency = p_from and to_currency = p_to),
    (select 1 / rate from public.dealwright_exchange_rates where workspace_id = p_workspace_id and from_currency = p_to and to_currency = p_from),
    (select 1 / rate from public.ledgra_fx_rates where company_id is null and base_currency = p_to and quote_currency = p_from
      and rate_date <= p_day order by rate_date desc limit 1),
    (select rate from public.ledgra_fx_rates where company_id is null and base_currency = p_from and quote_currency = p_to
      and rate_date <= p_day order by rate_date desc limit 1)
  ) end
$$;

-- Today's rates of the currencies in which the workspace sells, into its own. Those without one are left out.
create or replace function public.dealwright_rates(p_workspace_id uuid) returns table (currency text, rate numeric)
language plpgsql security definer set search_path = '' as $$
declare v_base constant text := app.dealwright_currency(p_workspace_id);
begin
  perform app.dealwright_require(p_workspace_id, 'viewer');
  if exists (select from public.dealwright_deals d where d.workspace_id = p_workspace_id and d.currency <> v_base) then
    perform public.schedule_work('dealwright-rates', jsonb_build_object('currency', v_base, 'used',
      (select jsonb_agg(distinct d.currency) from public.dealwright_deals d where d.workspace_id = p_workspace_id)),
      now(), p_workspace_id || ' ' || v_base || ' ' || (now() at time zone 'UTC')::date);
  end if;
  return query select used.currency, app.dealwright_rate(p_workspace_id, used.currency, v_base, current_date)
  from (select distinct d.currency from public.dealwright_deals d where d.workspace_id = p_workspace_id) used
  where app.dealwright_rate(p_workspace_id, used.currency, v_base, current_date) is not null;
end $$;
select app.offer('public.dealwright_rates(uuid)', 'authenticated');

-- ---------------------------------------------------------------- each day

create or replace function app.dealwright_snapshot_of(p_pipeline_id uuid) returns void
language sql security definer set search_path = '' as $$
  with deal as (
    select d.stage_id, d.outcome, d.probability, d.value * coalesce(
      case when d.closed_currency = app.dealwright_currency(d.workspace_id) then d.closed_rate end, r.rate, 0) as value
    from public.dealwright_deals d
    left join lateral (select app.dealwright_rate(d.workspace_id, d.currency, app.dealwright_currency(d.workspace_id), current_date) as rate) r on true
    where d.pipeline_id = p_pipeline_id and d.deleted_at is null
  )
  insert into public.dealwright_pipeline_snapshots (workspace_id, pipeline_id, stage_data, total_deals, total_value, weighted_value,
    open_deals, won_deals, lost_deals, won_value, win_rate)
  select p.workspace_id, p.id, (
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
  on conflict (pipeline_id, snapshot_date) do update set stage_data = excluded.stage_data, total_deals = excluded.total_deals,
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

create or replace function app.dealwright_plan_day(p_workspace_id uuid) returns void language sql set search_path = '' as $$
  select public.schedule_work('dealwright-daily', jsonb_build_object('workspace_id', p_workspace_id),
    date_trunc('day', now(), 'UTC') + interval '1 day 5 hours', p_workspace_id || ' ' || (now() at time zone 'UTC')::date)
$$;

create or replace function app.dealwright_plan_days() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.dealwright_plan_day(new.workspace_id);
  return null;
end $$;

-- Figures of the day, and what was deleted the day before goes for good. Answers with the people who want a digest.
create or replace function public.dealwright_daily(p_workspace_id uuid) returns uuid[]
language plpgsql security definer set search_path = '' as $$
begin
  if not exists (select from public.workspaces where id = p_workspace_id) then return '{}'; end if;
  perform app.dealwright_snapshot_of(id) from public.dealwright_pipelines where workspace_id = p_workspace_id;
  delete from public.dealwright_deals where workspace_id = p_workspace_id and deleted_at is not null
    and updated_at < now() - case when merged_into is null then interval '1 day' else interval '90 days' end;
  delete from public.dealwright_contacts where workspace_id = p_workspace_id and deleted_at is not null
    and updated_at < now() - case when merged_into is null then interval '1 day' else interval '90 days' end;
  delete from public.dealwright_notifications where workspace_id = p_workspace_id and created_at < now() - interval '90 days';
  perform app.dealwright_plan_day(p_workspace_id);
  return array(
    select p.user_id from public.dealwright_notification_prefs p
    join public.workspace_members m using (user_id, workspace_id)
    where p.workspace_id = p_workspace_id and p.email_digest
      and (p.digest_frequency = 'daily' or extract(isodow from now() at time zone 'UTC') = 1));
end $$;
select app.offer('public.dealwright_daily(uuid)', 'service_role');

-- What somebody's own deals ask for today.
create or replace function public.dealwright_digest(p_workspace_id uuid, p_user_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  with own as (
    select * from public.dealwright_deals
    where workspace_id = p_workspace_id and owner_id = p_user_id and outcome = 'open' and deleted_at is null
  )
  select jsonb_build_object(
    'closing', (select coalesce(jsonb_agg(jsonb_build_object('title', title, 'day', expected_close_date) order by expected_close_date), '[]')
      from (select * from own where expected_close_date <= current_date + 7 order by expected_close_date limit 20) d),
    'due', (select coalesce(jsonb_agg(jsonb_build_object('title', title, 'day', scheduled_at::date) order by scheduled_at), '[]')
      from (select a.* from public.dealwright_activities a join own on own.id = a.deal_id and own.workspace_id = a.workspace_id
        where a.completed_at is null and a.scheduled_at < current_date + 1 and a.type <> 'stage_change' order by a.scheduled_at limit 20) a))
$$;
select app.offer('public.dealwright_digest(uuid,uuid)', 'service_role');
