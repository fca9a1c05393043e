-- Every list that the page shows hears of a colleague's changes.

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.announce(variadic p_tables regclass[]) returns void language plpgsql set search_path = '' as $$
declare v_table regclass;
begin
  foreach v_table in array p_tables loop
    continue when exists (
      select from pg_publication_rel r join pg_publication p on p.oid = r.prpubid
      where p.pubname = 'supabase_realtime' and r.prrelid = v_table);
    execute format('alter publication supabase_realtime add table %s', v_table);
  end loop;
end $$;
set check_function_bodies = on;
-- End of the functions.

select app.announce(oid) from pg_class where relnamespace = 'public'::regnamespace and relkind = 'r' and relname like 'crewden\_%';
select app.announce(
  'public.account_sign_ins', 'public.ai_conversation_links', 'public.api_keys', 'public.assistra_automation_rules',
  'public.assistra_canned_responses', 'public.assistra_contacts', 'public.assistra_custom_fields', 'public.assistra_kb_articles',
  'public.assistra_kb_categories', 'public.assistra_macros', 'public.assistra_routing_rules', 'public.assistra_saved_views',
  'public.assistra_sla_policies', 'public.assistra_tags', 'public.assistra_ticket_templates', 'public.assistra_time_entries',
  'public.dealwright_api_keys', 'public.dealwright_custom_fields', 'public.dealwright_deal_attachments', 'public.dealwright_deal_share_views',
  'public.dealwright_sources', 'public.dealwright_stage_triggers', 'public.dealwright_webhooks', 'public.gridmere_api_keys',
  'public.gridmere_webhooks', 'public.heraldo_alert_rules', 'public.heraldo_api_keys', 'public.heraldo_assets', 'public.heraldo_audiences',
  'public.heraldo_automation_templates', 'public.heraldo_automations', 'public.heraldo_campaign_goals', 'public.heraldo_compliance_log',
  'public.heraldo_content_snippets', 'public.heraldo_custom_events', 'public.heraldo_custom_fields', 'public.heraldo_dynamic_content_rules',
  'public.heraldo_engagement_rules', 'public.heraldo_forms', 'public.heraldo_hygiene_scans', 'public.heraldo_import_jobs',
  'public.heraldo_landing_pages', 'public.heraldo_notification_preferences', 'public.heraldo_placement_tests', 'public.heraldo_previews',
  'public.heraldo_reports', 'public.heraldo_scheduled_sends', 'public.heraldo_segments', 'public.heraldo_sender_identities',
  'public.heraldo_social_posts', 'public.heraldo_subscribers', 'public.heraldo_suppressions', 'public.heraldo_templates',
  'public.heraldo_transactional_messages', 'public.heraldo_transactional_templates', 'public.heraldo_utm_links', 'public.heraldo_warmup_plans',
  'public.heraldo_webhook_endpoints', 'public.inkseal_contacts', 'public.inkseal_delegation_policies', 'public.inkseal_delegations',
  'public.inkseal_integrations', 'public.inkseal_notarization_sessions', 'public.inkseal_notary_journal', 'public.inkseal_notary_seals',
  'public.inkseal_reports', 'public.inkseal_retention_events', 'public.inkseal_retention_policies', 'public.inkseal_tags',
  'public.inkseal_webhooks', 'public.inkseal_workflows');
select app.announce(
  'public.ledgra_approval_rules', 'public.ledgra_bank_accounts', 'public.ledgra_bank_feed_connections', 'public.ledgra_bank_statements',
  'public.ledgra_bills', 'public.ledgra_budgets', 'public.ledgra_classes', 'public.ledgra_commission_entries', 'public.ledgra_commission_plans',
  'public.ledgra_cost_centers', 'public.ledgra_credit_notes', 'public.ledgra_currency_revaluations', 'public.ledgra_custom_reports',
  'public.ledgra_employees', 'public.ledgra_estimates', 'public.ledgra_fx_rates', 'public.ledgra_fx_revaluations',
  'public.ledgra_inventory_adjustments', 'public.ledgra_invoices', 'public.ledgra_journal_templates', 'public.ledgra_landed_costs',
  'public.ledgra_leave_balances', 'public.ledgra_leave_records', 'public.ledgra_leave_types', 'public.ledgra_locations', 'public.ledgra_members',
  'public.ledgra_mileage_rates', 'public.ledgra_number_sequences', 'public.ledgra_payout_accounts', 'public.ledgra_purchase_orders',
  'public.ledgra_recurring_schedules', 'public.ledgra_retainers', 'public.ledgra_roles', 'public.ledgra_sales_orders', 'public.ledgra_salespersons',
  'public.ledgra_statutory_filings', 'public.ledgra_stock_counts', 'public.ledgra_stock_transfers', 'public.ledgra_tax_jurisdictions',
  'public.ledgra_tax_rates', 'public.ledgra_tax_returns', 'public.ledgra_tax_rules', 'public.ledgra_tax_tables', 'public.ledgra_warehouses',
  'public.ledgra_webhooks', 'public.ledgra_year_end_forms', 'public.organization_goal_dependencies', 'public.organization_goal_templates',
  'public.organization_teams', 'public.page_links', 'public.rules', 'public.sharewick_company_followers', 'public.sharewick_grant_links',
  'public.sharewick_investor_invitations', 'public.sharewick_investor_portals', 'public.sharewick_investor_update_shares',
  'public.sharewick_portal_tokens', 'public.sharewick_public_profiles', 'public.sharewick_scenarios', 'public.workstep_attachments',
  'public.workstep_automations', 'public.workstep_custom_fields', 'public.workstep_labels', 'public.workstep_task_watchers',
  'public.workstep_templates', 'public.workstep_views', 'public.workstep_webhooks');
