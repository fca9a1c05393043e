-- What was sent and what became of it, from the running counts: by campaign, by the workspace's days, or by the hours of
-- a week as the clock of whoever asks shows them. Opens and clicks stand with the time in which they happened, all other
-- figures with the time in which the mail was sent.
create or replace function public.heraldo_figures(
  p_workspace_id uuid, p_campaign_ids uuid[] default null, p_from timestamptz default null, p_to timestamptz default null,
  p_by text default 'campaign', p_timezone text default null
) returns table (
  campaign_id uuid, day date, weekday int, hour int, sent int, delivered int, opened int, clicked int, bounced int, hard_bounced int,
  unsubscribed int, complained int, opens int, clicks int
) language sql stable set search_path = '' as $$
  with zone as materialized (select coalesce(p_timezone, app.workspace_zone(p_workspace_id)) as name)
  select case p_by when 'campaign' then c.campaign_id end, case p_by when 'day' then (at at time zone zone.name)::date end,
    case p_by when 'hour' then extract(dow from at at time zone zone.name)::int end, case p_by when 'hour' then extract(hour from at at time zone zone.name)::int end,
    sum(sent)::int, sum(delivered)::int, sum(opened)::int, sum(clicked)::int, sum(bounced)::int, sum(hard_bounced)::int,
    sum(unsubscribed)::int, sum(complained)::int,
    -- When a mail program loads pictures ahead says nothing about when people read.
    sum(case p_by when 'hour' then opens - opens_ahead else opens end)::int, sum(clicks)::int
  from public.heraldo_counts c cross join zone
  where workspace_id = p_workspace_id and (p_campaign_ids is null or c.campaign_id = any (p_campaign_ids))
    and (p_from is null or at >= p_from) and (p_to is null or at < p_to)
  group by 1, 2, 3, 4 order by 2, 3, 4, max(at) desc
$$;
select app.offer('public.heraldo_figures(uuid,uuid[],timestamp with time zone,timestamp with time zone,text,text)', 'authenticated');

-- What people read with, and where: opens and clicks by each kind of device, by mail program and by country.
create or replace function public.heraldo_device_figures(p_workspace_id uuid, p_days int default null, p_campaign_ids uuid[] default null)
returns table (kind text, name text, opens int, clicks int) language sql stable set search_path = '' as $$
  select case when grouping(device) = 0 then 'device' when grouping(browser) = 0 then 'browser' else 'country' end,
    coalesce(device, browser, nullif(country, ''), 'Unknown'), sum(opens)::int, sum(clicks)::int
  from public.heraldo_device_counts
  where workspace_id = p_workspace_id and (p_campaign_ids is null or campaign_id = any (p_campaign_ids))
    and (p_days is null or day > (now() at time zone app.workspace_zone(p_workspace_id))::date - p_days)
  group by grouping sets ((device), (browser), (country)) order by 3 desc, 4 desc, 2
$$;
select app.offer('public.heraldo_device_figures(uuid,integer,uuid[])', 'authenticated');

-- What happened last between a workspace and its readers, of the kinds that are asked for.
create or replace function public.heraldo_touchpoints(p_workspace_id uuid, p_kinds text[], p_before timestamptz default null, p_most int default 200)
returns table (
  kind text, at timestamptz, subscriber_id uuid, email text, campaign_id uuid, campaign_name text, channel text, about text, device text, country text
) language sql stable set search_path = '' as $$
  with touch as (
    (select 'sent' as kind, sent_at as at, subscriber_id, email, campaign_id, null as about, null as device, null as country from public.heraldo_sends
      where 'sent' = any (p_kinds) and workspace_id = p_workspace_id and sent_at < coalesce(p_before, 'infinity') order by sent_at desc limit least(p_most, 500))
    union all
    (select 'delivered', sent_at, subscriber_id, email, campaign_id, null, null, null from public.heraldo_sends
      where 'delivered' = any (p_kinds) and workspace_id = p_workspace_id and sent_at < coalesce(p_before, 'infinity') and delivered_at is not null order by sent_at desc limit least(p_most, 500))
    union all
    (select 'opened', opened_at, subscriber_id, null, campaign_id, null, device, country from public.heraldo_open_events
      where 'opened' = any (p_kinds) and workspace_id = p_workspace_id and opened_at < coalesce(p_before, 'infinity') order by opened_at desc limit least(p_most, 500))
    union all
    (select 'clicked', clicked_at, subscriber_id, null, campaign_id, url, device, country from public.heraldo_link_clicks
      where 'clicked' = any (p_kinds) and workspace_id = p_workspace_id and clicked_at < coalesce(p_before, 'infinity') order by clicked_at desc limit least(p_most, 500))
    union all
    (select 'bounced', bounced_at, subscriber_id, email, campaign_id, null, null, null from public.heraldo_sends
      where 'bounced' = any (p_kinds) and workspace_id = p_workspace_id and bounced_at < coalesce(p_before, 'infinity') order by bounced_at desc limit least(p_most, 500))
    union all
    (select case when complained_at is null then 'unsubscribed' else 'complained' end, coalesce(unsubscribed_at, complained_at), subscriber_id, email, campaign_id, null, null, null from public.heraldo_sends
      where p_kinds && '{unsubscribed,complained}' and workspace_id = p_workspace_id and coalesce(unsubscribed_at, complained_at) < coalesce(p_before, 'infinity')
      order by coalesce(unsubscribed_at, complained_at) desc limit least(p_most, 500))
    union all
    (select 'bought', occurred_at, subscriber_id, email, campaign_id, concat_ws(' ', amount, currency), null, null from public.heraldo_events
      where 'bought' = any (p_kinds) and workspace_id = p_workspace_id and occurred_at < coalesce(p_before, 'infinity') and amount is not null order by occurred_at desc limit least(p_most, 500))
    union all
    (select 'joined', joined_at, subscriber_id, null, null, f.name, null, null from public.heraldo_audience_subscribers a join public.heraldo_forms f on f.id = a.form_id
      where 'joined' = any (p_kinds) and a.workspace_id = p_workspace_id and joined_at < coalesce(p_before, 'infinity') order by joined_at desc limit least(p_most, 500))
  )
  select t.kind, t.at, t.subscriber_id, coalesce(r.email, t.email), t.campaign_id, c.name, c.channel, t.about, t.device, t.country
  from (select * from touch where kind = any (p_kinds) order by at desc limit least(p_most, 500)) t
  left join public.heraldo_campaigns c on c.id = t.campaign_id left join public.heraldo_subscribers r on r.id = t.subscriber_id order by t.at desc
$$;
select app.offer('public.heraldo_touchpoints(uuid,text[],timestamp with time zone,integer)', 'authenticated');

-- Why mails came back: what the servers said, by the domain that they wrote for, and how many went there in all.
create or replace function public.heraldo_bounces(p_workspace_id uuid, p_days int default 90)
returns table (domain text, kind text, reason text, count int, last_at timestamptz, sent int) language sql stable set search_path = '' as $$
  with returned as (
    select split_part(lower(email), '@', 2) as domain, coalesce(bounce_type, '') as kind, left(min(error_message), 300) as reason, count(*)::int as count, max(bounced_at) as last_at
    from public.heraldo_sends where workspace_id = p_workspace_id and bounced_at > now() - p_days * interval '1 day'
    group by 1, 2 order by 4 desc, 1 limit 200
  ), sent as (
    select split_part(lower(email), '@', 2) as domain, count(*)::int as sent
    from public.heraldo_sends where workspace_id = p_workspace_id and sent_at > now() - p_days * interval '1 day' and exists (select from returned) group by 1
  )
  select returned.*, coalesce(sent.sent, count) from returned left join sent using (domain) order by count desc, domain
$$;
select app.offer('public.heraldo_bounces(uuid,integer)', 'authenticated');

-- How people left, and after which campaign. Those whom somebody took off the list have no campaign.
create or replace function public.heraldo_leavers(p_workspace_id uuid, p_days int default 90) returns table (source text, campaign_id uuid, count int)
language sql stable set search_path = '' as $$
  select case when complained_at is not null then 'complaint' else coalesce(left_by, 'preference_center') end, campaign_id, count(*)::int
  from public.heraldo_sends where workspace_id = p_workspace_id and coalesce(unsubscribed_at, complained_at) > now() - p_days * interval '1 day' group by 1, 2
  union all
  select 'manual', null, count(*)::int from public.heraldo_subscribers r
  where workspace_id = p_workspace_id and unsubscribed_at > now() - p_days * interval '1 day'
    and not exists (select from public.heraldo_sends s where s.subscriber_id = r.id and coalesce(s.unsubscribed_at, s.complained_at) is not null)
  having count(*) > 0 order by 3 desc
$$;
select app.offer('public.heraldo_leavers(uuid,integer)', 'authenticated');

-- The links of a campaign with who pressed them, most first.
create or replace function public.heraldo_links(p_campaign_id uuid)
returns table (url text, clicks int, devices jsonb, browsers jsonb) language sql stable set search_path = '' as $$
  with click as (
    select url, coalesce(nullif(device, ''), 'desktop') as device, coalesce(nullif(browser, ''), 'Other') as browser, count(*)::int as n
    from public.heraldo_link_clicks where campaign_id = p_campaign_id group by 1, 2, 3
  )
  select url, sum(n)::int,
    (select jsonb_object_agg(device, m) from (select device, sum(n) as m from click d where d.url = click.url group by 1) d),
    (select jsonb_object_agg(browser, m) from (select browser, sum(n) as m from click b where b.url = click.url group by 1) b)
  from click group by url order by 2 desc, url limit 200
$$;
select app.offer('public.heraldo_links(uuid)', 'authenticated');

-- How many readers a workspace has, and how many of their addresses don't work.
create or replace function public.heraldo_reader_counts(p_workspace_id uuid) returns table (active int, invalid int, left_count int)
language sql stable set search_path = '' as $$
  select count(*) filter (where unsubscribed_at is null)::int, count(*) filter (where unsubscribed_at is null and bounce_type is not null)::int,
    count(*) filter (where unsubscribed_at is not null)::int
  from public.heraldo_subscribers where workspace_id = p_workspace_id
$$;
select app.offer('public.heraldo_reader_counts(uuid)', 'authenticated');

-- A list in a few groups of readers who joined in the same month and read about as much, so that no page loads them all.
-- Whether an address works matters for subscribers alone, and how somebody reads once the daily look has judged it.
create or replace function public.heraldo_list_shape(p_workspace_id uuid) returns jsonb
language sql stable set search_path = '' as $$
  select coalesce(jsonb_agg(to_jsonb(g) || jsonb_build_object('created_at', to_char(created_at, 'YYYY-MM'))), '[]') from (
    select avg(engagement_score)::float8 as engagement_score, case when bounce_type <> '' and unsubscribed_at is null then 'bounced' end as bounce_type,
      date_trunc('month', r.created_at, 'UTC') at time zone 'UTC' as created_at, unsubscribed_at is not null as has_left, f.grade is not null as is_judged, count(*)::int as readers
    from public.heraldo_subscribers r left join public.heraldo_reader_figures f on f.subscriber_id = r.id
    where r.workspace_id = p_workspace_id group by floor(engagement_score / 10), 2, 3, 4, 5
  ) g
$$;
select app.offer('public.heraldo_list_shape(uuid)', 'authenticated');

-- A use of a snippet, counted by the database so that two at once are two.
create or replace function public.heraldo_use_snippet(p_id uuid) returns void language sql set search_path = '' as $$
  update public.heraldo_content_snippets set usage_count = usage_count + 1 where id = p_id
$$;
select app.offer('public.heraldo_use_snippet(uuid)', 'authenticated');

-- How many readers each two audiences share.
create or replace function public.heraldo_shared_readers(p_workspace_id uuid) returns table (audience_a uuid, audience_b uuid, shared int)
language sql stable set search_path = '' as $$
  select a.audience_id, b.audience_id, count(*)::int
  from public.heraldo_audience_subscribers a
  join public.heraldo_audience_subscribers b on b.subscriber_id = a.subscriber_id and b.audience_id > a.audience_id
  where a.workspace_id = p_workspace_id group by 1, 2
$$;
select app.offer('public.heraldo_shared_readers(uuid)', 'authenticated');
