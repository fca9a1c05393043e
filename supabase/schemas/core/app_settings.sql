-- The budgets that a call counts against, with what is spent and held back of each: the suite's own holds
-- over all workspaces, or everyone could raise theirs by opening another one.
create or replace function app.ai_budgets(p_user_id uuid, p_workspace_id uuid)
returns table (
  scope text, monthly_usd_cap numeric, hard_block boolean, soft_warn_pct numeric,
  total_cost_usd numeric, reserved_cost_usd numeric
)
language sql stable security definer set search_path = '' as $$
  with budget as (
    select case when s.value is null then 'default' else 'suite' end as scope,
      coalesce((s.value ->> 'monthly_usd_cap')::numeric, 20) as cap,
      coalesce((s.value ->> 'hard_block')::boolean, true) as is_hard,
      coalesce((s.value ->> 'soft_warn_pct')::numeric, 80) as warn
    from (values (1)) one left join public.app_settings s on s.key = 'ai'
    union all
    select 'workspace', monthly_usd_cap, hard_block, soft_warn_pct
    from public.ai_workspace_limits where workspace_id = p_workspace_id
  )
  select b.scope, b.cap, b.is_hard, b.warn,
    coalesce((select sum(u.total_cost_usd) from public.ai_usage_monthly u
      where u.user_id = p_user_id and u.month = date_trunc('month', now() at time zone 'UTC')
        and (b.scope <> 'workspace' or u.workspace_id = p_workspace_id)), 0),
    -- One that never came back holds nothing after ten minutes.
    coalesce((select sum(c.reserved_usd) from public.ai_calls c
      where c.user_id = p_user_id and c.status = 'running' and c.created_at > now() - interval '10 minutes'
        and (b.scope <> 'workspace' or c.workspace_id = p_workspace_id)), 0)
  from budget b
$$;
