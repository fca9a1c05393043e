-- The purchase that a refund takes back.
alter table public.heraldo_events add column refund_of uuid references public.heraldo_events (id) on delete set null;
create index on public.heraldo_events (refund_of) where refund_of is not null;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.heraldo_revenue(p_workspace_id uuid, p_from timestamptz default null, p_to timestamptz default null)
returns table (campaign_id uuid, currency text, amount numeric, purchases int) language sql stable set search_path = '' as $$
  select e.campaign_id, e.currency, sum(e.amount), (count(*) filter (where e.amount > 0))::int
  from public.heraldo_events e left join public.heraldo_events bought on bought.id = e.refund_of
  where e.workspace_id = p_workspace_id and e.amount is not null
    and (p_from is null or e.occurred_at >= p_from and coalesce(bought.occurred_at >= p_from, true))
    and (p_to is null or coalesce(bought.occurred_at, e.occurred_at) < p_to)
  group by 1, 2 order by 3 desc
$$;

select app.offer('public.heraldo_revenue(uuid,timestamp with time zone,timestamp with time zone)', 'authenticated');

create or replace function app.heraldo_refunded(p_refund public.heraldo_events) returns public.heraldo_events
language sql security definer set search_path = '' as $$
  select * from public.heraldo_events bought
  where workspace_id = p_refund.workspace_id and (subscriber_id = p_refund.subscriber_id or subscriber_id is null and email = p_refund.email)
    and amount > 0 and currency = p_refund.currency and occurred_at <= p_refund.occurred_at
    and (p_refund.campaign_id is null or campaign_id = p_refund.campaign_id)
    and amount + p_refund.amount + coalesce((select sum(amount) from public.heraldo_events where refund_of = bought.id), 0) >= 0
  order by occurred_at desc, id limit 1
$$;

create or replace function public.heraldo_report_event(p_workspace_id uuid, p_event jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_event public.heraldo_events := jsonb_populate_record(null::public.heraldo_events, p_event);
  v_is_named constant boolean := v_event.campaign_id is not null;
  v_bought public.heraldo_events;
  v_new public.heraldo_events;
begin
  if v_is_named and not exists (select from public.heraldo_campaigns where id = v_event.campaign_id and workspace_id = p_workspace_id) then
    raise exception 'There is no such campaign.' using errcode = 'PT422';
  end if;
  v_event.workspace_id := p_workspace_id;
  v_event.email := lower(trim(v_event.email));
  v_event.occurred_at := least(coalesce(v_event.occurred_at, now()), now());
  v_event.subscriber_id := (select id from public.heraldo_subscribers where workspace_id = p_workspace_id and lower(email) = v_event.email limit 1);
  if v_event.amount < 0 then
    -- Two refunds at once must not take back the same purchase.
    perform pg_advisory_xact_lock(hashtext('refund ' || p_workspace_id || v_event.email));
    v_bought := app.heraldo_refunded(v_event);
    v_event.campaign_id := coalesce(v_event.campaign_id, v_bought.campaign_id);
  elsif not v_is_named then
    select campaign_id into v_event.campaign_id from public.heraldo_link_clicks
    where subscriber_id = v_event.subscriber_id and clicked_at between v_event.occurred_at - interval '30 days' and v_event.occurred_at
    order by clicked_at desc limit 1;
  end if;

  insert into public.heraldo_custom_events (workspace_id, key, name)
  values (p_workspace_id, v_event.key, initcap(translate(v_event.key, '._', '  '))) on conflict (workspace_id, key) do nothing;
  insert into public.heraldo_events (workspace_id, key, email, subscriber_id, amount, currency, campaign_id, refund_of, properties, external_id, occurred_at)
  values (p_workspace_id, v_event.key, v_event.email, v_event.subscriber_id, v_event.amount, v_event.currency, v_event.campaign_id, v_bought.id,
    coalesce(v_event.properties, '{}'), v_event.external_id, v_event.occurred_at)
  on conflict (workspace_id, external_id) do nothing returning * into v_new;
  if v_new.id is null then
    return (select id from public.heraldo_events where workspace_id = p_workspace_id and external_id = v_event.external_id);
  end if;
  perform app.heraldo_credit(v_new, v_is_named) where v_new.amount is not null;

  if v_new.subscriber_id is not null then
    -- Whoever reached a goal hears no more of what leads there.
    perform app.heraldo_leave_for(p_workspace_id, array[v_new.subscriber_id], 'goal', v_event.key);
    perform app.heraldo_start(p_workspace_id, 'event', v_event.key, array[v_new.subscriber_id]);
  end if;
  return v_new.id;
end $$;

select app.offer('public.heraldo_report_event(uuid,jsonb)', 'service_role');

create or replace function app.heraldo_credit(p_event public.heraldo_events, p_is_named boolean) returns void
language sql security definer set search_path = '' as $$
  insert into public.heraldo_credits (event_id, campaign_id, workspace_id, currency, occurred_at, last_touch, first_touch, linear)
  select p_event.id, c.campaign_id, c.workspace_id, c.currency, c.occurred_at,
    c.last_touch * p_event.amount / bought.amount, c.first_touch * p_event.amount / bought.amount, c.linear * p_event.amount / bought.amount
  from public.heraldo_credits c join public.heraldo_events bought on bought.id = c.event_id where c.event_id = p_event.refund_of;

  with credited as (
    select campaign_id, min(clicked_at) as first_at, max(clicked_at) as last_at from public.heraldo_link_clicks
    where not p_is_named and p_event.amount >= 0 and subscriber_id = p_event.subscriber_id
      and clicked_at between p_event.occurred_at - interval '30 days' and p_event.occurred_at group by 1
    union all
    select p_event.campaign_id, p_event.occurred_at, p_event.occurred_at where p_is_named and p_event.refund_of is null
  )
  insert into public.heraldo_credits (event_id, campaign_id, workspace_id, currency, occurred_at, last_touch, first_touch, linear)
  select p_event.id, campaign_id, p_event.workspace_id, p_event.currency, p_event.occurred_at,
    case row_number() over (order by last_at desc, campaign_id) when 1 then p_event.amount else 0 end,
    case row_number() over (order by first_at, campaign_id) when 1 then p_event.amount else 0 end,
    p_event.amount / count(*) over ()
  from credited
$$;
set check_function_bodies = on;
-- End of the functions.
