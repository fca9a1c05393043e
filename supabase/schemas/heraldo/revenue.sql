-- Credits a purchase, as it is reported, to the campaigns that its buyer had clicked in the 30 days before: all of it to
-- the last, all of it to the first, and the same part to each. One that the shop named gets it whole: the shop saw where
-- its buyer came from.
create or replace function app.heraldo_credit(p_event public.heraldo_events, p_is_named boolean) returns void
language sql security definer set search_path = '' as $$
  with credited as (
    select campaign_id, min(clicked_at) as first_at, max(clicked_at) as last_at from public.heraldo_link_clicks
    where not p_is_named and subscriber_id = p_event.subscriber_id
      and clicked_at between p_event.occurred_at - interval '30 days' and p_event.occurred_at group by 1
    union all
    select p_event.campaign_id, p_event.occurred_at, p_event.occurred_at where p_is_named
  )
  insert into public.heraldo_credits (event_id, campaign_id, workspace_id, currency, occurred_at, last_touch, first_touch, linear)
  select p_event.id, campaign_id, p_event.workspace_id, p_event.currency, p_event.occurred_at,
    case row_number() over (order by last_at desc, campaign_id) when 1 then p_event.amount else 0 end,
    case row_number() over (order by first_at, campaign_id) when 1 then p_event.amount else 0 end,
    p_event.amount / count(*) over ()
  from credited
$$;

-- What a campaign still has of a credit, once refunds are taken off the purchase.
create or replace function app.heraldo_kept(p_credit numeric, p_bought public.heraldo_events) returns numeric language sql immutable set search_path = '' as $$
  select p_credit * (p_bought.amount - p_bought.refunded) / p_bought.amount
$$;

-- What campaigns earned by one of these models, for each currency and each of the workspace's months. Several can share
-- a purchase: "closed" names it for the last of them alone, so that a sum counts it once.
create or replace function public.heraldo_returns(p_workspace_id uuid, p_model text default 'last_touch', p_from timestamptz default null)
returns table (campaign_id uuid, month text, currency text, revenue numeric, purchases int, closed int) language sql stable set search_path = '' as $$
  with zone as materialized (select app.workspace_zone(p_workspace_id) as name), credit as (
    select c.campaign_id, c.currency, c.occurred_at, c.last_touch > 0 and e.amount > e.refunded as has_closed,
      app.heraldo_kept(case p_model when 'first_touch' then c.first_touch when 'linear' then c.linear else c.last_touch end, e) as kept
    from public.heraldo_credits c join public.heraldo_events e on e.id = c.event_id
    where c.workspace_id = p_workspace_id and (p_from is null or c.occurred_at >= p_from)
  )
  select campaign_id, to_char(occurred_at at time zone zone.name, 'YYYY-MM'), currency, sum(kept),
    (count(*) filter (where kept > 0))::int, (count(*) filter (where has_closed))::int
  from credit cross join zone group by 1, 2, 3 order by 2
$$;
select app.offer('public.heraldo_returns(uuid,text,timestamp with time zone)', 'authenticated');
